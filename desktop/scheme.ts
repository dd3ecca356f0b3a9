import { net, protocol } from 'electron'
import { answerAppRequest } from './app-files.ts'
import { SCHEME } from './app-origin.ts'

/** Must run before the shell is ready. */
export function registerAppScheme(): void {
  protocol.registerSchemesAsPrivileged([{
    scheme: SCHEME,
    privileges: { standard: true, secure: true, supportFetchAPI: true, corsEnabled: true, stream: true, codeCache: true },
  }])
}

export function serveApp(root: string): void {
  protocol.handle(SCHEME, (request) => answerAppRequest(request.url, root, (file) => net.fetch(file)))
}
