import { net, protocol } from 'electron'
import { answerAppRequest } from './app-files.ts'
import { SCHEME } from './app-origin.ts'

/** The quick-ask panel has an origin of its own: it is no page of the interface, and a file's address may read any file. */
export const QUICK_SCHEME = 'quick'

/** Must run before the shell is ready, and only once for all schemes. */
export function registerAppScheme(): void {
  protocol.registerSchemesAsPrivileged([
    {
      scheme: SCHEME,
      privileges: { standard: true, secure: true, supportFetchAPI: true, corsEnabled: true, stream: true, codeCache: true },
    },
    { scheme: QUICK_SCHEME, privileges: { standard: true, secure: true } },
  ])
}

export function serveApp(root: string): void {
  protocol.handle(SCHEME, (request) => answerAppRequest(request.url, root, (file) => net.fetch(file)))
}
