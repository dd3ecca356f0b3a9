import type { StoredFile } from '~/utils/files/remote-file'

/** How the file library and the message box beside it know of each other. */
export const libraryPickerState = shallowReactive({
  /** What the chat's model reads; an empty list lets all through. */
  mimes: [] as string[],
  /** Ids of the files that stand in the message box. */
  attached: [] as (number | string)[],
  /** Puts a file into the message box, or takes it out. Without it there is no library: the chat's model reads no files. */
  toggle: undefined as ((file: StoredFile) => void) | undefined,
})
