/** How the mascot is glad. */
export interface MascotCharacter {
  id: string
  label: string
  hint: string
  /** The strokes in place of the eyes, left and right. */
  happy: readonly [string, string]
  /** How red its cheeks are then. */
  blush: number
}

export const MASCOT_CHARACTERS: readonly [MascotCharacter, ...MascotCharacter[]] = [
  { id: 'cheerful', label: 'Весёлый', hint: '^^ и румянец', happy: ['M 26 50 Q 35 37 44 50', 'M 56 50 Q 65 37 74 50'], blush: 0.7 },
  { id: 'mischief', label: 'Озорной', hint: '>< — жмурится до упора', happy: ['M 27 39 L 42 46 L 27 53', 'M 73 39 L 58 46 L 73 53'], blush: 0.9 },
  { id: 'dreamy', label: 'Мечтательный', hint: '‿‿ — тихо доволен', happy: ['M 26 43 Q 35 55 44 43', 'M 56 43 Q 65 55 74 43'], blush: 0.45 },
  { id: 'cool', label: 'Невозмутимый', hint: '— — и без румянца', happy: ['M 27 47 L 43 47', 'M 57 47 L 73 47'], blush: 0 },
]
