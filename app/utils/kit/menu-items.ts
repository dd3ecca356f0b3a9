/** One line of a menu. */
export interface MenuItem<Key extends string = string> {
  key: Key
  label: string
  icon?: string
  /** A word of explanation below. */
  about?: string
  /** At the end: a shortcut, or what is chosen now. */
  note?: string
  /** Asked in the item's own place; only the second press picks it. */
  confirm?: string
  danger?: boolean
  disabled?: boolean
  /** Given for what can be ticked. */
  ticked?: boolean
  /** A line parts it from what stands above. */
  apart?: boolean
  /** A menu of its own. */
  items?: MenuItem<Key>[]
}

/** Under or over an element, or at a point of the window. */
export type MenuPlace = HTMLElement | { x: number; y: number }
