export interface PageError { statusCode?: number; statusMessage?: string; message?: string }

const MISSING_PIECE = /dynamically imported module|Importing a module script failed|ChunkLoadError|Loading (CSS )?chunk/i

/** Texts that a page may raise with a 404 of its own. */
const RAISED_TEXTS = ['pages.error.notFound', 'pages.templates.notFound', 'pages.characters.notFound']

/** A piece of the interface is gone from the server: an update took its place. */
export function isUpdateError({ message, statusMessage }: PageError): boolean {
  return MISSING_PIECE.test(`${message ?? ''} ${statusMessage ?? ''}`)
}

/** What the error page says; texts of servers and libraries never reach the user. */
export function errorText(error: PageError, locale: string, text: (key: string) => string): { title: string; hint: string } {
  if (isUpdateError(error)) return { title: text('pages.error.updated'), hint: text('pages.error.updatedHint') }
  const shown = forUser(error.statusMessage ?? '', locale, text)
  if (error.statusCode === 404) return { title: shown || text('pages.error.notFound'), hint: text('pages.error.notFoundHint') }
  return { title: text('pages.error.wrong'), hint: shown || text('pages.error.wrongHint') }
}

function forUser(message: string, locale: string, text: (key: string) => string): string {
  const isOurs = locale === 'en' ? RAISED_TEXTS.some((key) => text(key) === message) : /[а-яё]/i.test(message)
  return isOurs ? message : ''
}
