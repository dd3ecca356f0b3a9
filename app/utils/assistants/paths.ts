/** Assistants whose pages stand at the root. */
export const ROOT_ASSISTANT_SLUGS = ['chat']

export function assistantPath(slug: string): string {
  return ROOT_ASSISTANT_SLUGS.includes(slug) ? `/${slug}` : `/assistant/${slug}`
}
