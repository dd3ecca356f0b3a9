/** The message that was copied last. Its files can't lie on the clipboard, so a paste of its text brings them. */
let copied: { text: string; files: File[]; isOnlyFiles: boolean } | undefined

export async function copyUserMessage(text: string, files: File[]): Promise<void> {
  const isOnlyFiles = !text.trim() && files.length > 0
  const written = isOnlyFiles ? `📎 ${files.map(({ name }) => name).join(', ')}` : text
  copied = { text: written, files, isOnlyFiles }
  await navigator.clipboard.writeText(written)
}

/** `replaceText`: the pasted text only named the files. */
export function pastedMessageFiles(text: string): { files: File[]; replaceText: boolean } | null {
  if (!copied?.files.length || normalized(text) !== normalized(copied.text)) return null
  return { files: copied.files, replaceText: copied.isOnlyFiles }
}

function normalized(text: string): string {
  return text.replaceAll('\r\n', '\n').trim()
}
