const PALETTE = ['#c9a46b', '#d4876b', '#c97a8f', '#a084c4', '#7b8fd1', '#5fa3c4', '#4fae9b', '#7fae6a', '#d1a145', '#b5866b', '#8a9aa8', '#b77fb5']

/** The same colour for a name wherever it stands. */
export function avatarColor(name: string | null | undefined): string {
  const text = name?.trim().toLowerCase()
  return text ? PALETTE[hash(text) % PALETTE.length]! : '#cabf94'
}

/** 32-bit FNV-1a. */
function hash(text: string): number {
  let value = 2166136261
  for (let index = 0; index < text.length; index++) value = Math.imul(value ^ text.charCodeAt(index), 16777619)
  return value >>> 0
}
