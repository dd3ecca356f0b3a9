import { pastedMessageFiles } from '~/composables/feed/copiedMessage'
import { type Chip, newChip, pastesOf } from '~/utils/composer/box'
import { joinMessageTexts, MESSAGE_TEXT_MAX, PASTED_TEXT_MIN } from '~/utils/composer/message-text'

/** Long texts and files become chips when they are pasted. Ctrl+Z right after it takes them back. */
export function usePasting(text: Ref<string>, chips: Ref<Chip[]>, attach: (chips: Chip[]) => void) {
  const toast = useToast()
  const { t, n } = useI18n()
  /** `after`: what the field said then; not known yet while the browser still inserts a text. */
  let last: { chips: Chip[]; after?: string; isTextless: boolean } | undefined

  function paste(event: ClipboardEvent) {
    const { clipboardData } = event
    const pasted = clipboardData?.getData('text/plain') ?? ''
    const copied = pastedMessageFiles(pasted)
    const files = copied?.files ?? [...clipboardData?.files ?? []]
    const isLong = !files.length && pasted.trim().length >= PASTED_TEXT_MIN
    const isTextless = isLong || (files.length > 0 && (copied?.replaceText ?? !pasted))

    last = undefined
    if (isTextless) event.preventDefault()
    if (isLong && joinMessageTexts([...pastesOf(chips.value), pasted], text.value).length > MESSAGE_TEXT_MAX) return refuse()
    const added = isLong ? [newChip(pasted)] : files.map(newChip)
    if (!added.length) return
    attach(added)
    last = { chips: added, after: isTextless ? text.value : undefined, isTextless }
  }

  function refuse() {
    const description = t('composer.tooLong.description', { max: n(MESSAGE_TEXT_MAX) })
    toast.add({ title: t('composer.tooLong.title'), description, color: 'warning', icon: 'i-lucide-triangle-alert' })
  }

  /** Whatever else is typed ends the chance to undo. */
  function noteInput(inputType: string) {
    if (last && last.after === undefined && inputType === 'insertFromPaste') last.after = text.value
    else last = undefined
  }

  /** False: the last thing that happened was no paste of chips. */
  function undo(event: KeyboardEvent): boolean {
    if (last?.after !== text.value) return false
    const { chips: added, isTextless } = last
    chips.value = chips.value.filter((chip) => !added.includes(chip))
    if (isTextless) event.preventDefault()
    last = undefined
    return true
  }

  return { paste, noteInput, undo }
}
