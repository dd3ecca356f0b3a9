import type { FileLike } from '~/utils/files/preview-document'

/** A mini-app or a document that the user made with an assistant. */
export interface Work {
  id: string
  /** The mini-app behind it. */
  app_id: string | null
  title: string
  icon_url: string | null
  version: number | null
  /** Its source. */
  file: FileLike | null
}
