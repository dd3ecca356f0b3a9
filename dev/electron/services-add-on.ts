type Request = { text?: string; files?: string[] }

let onRequest: ((request: Request) => void) | undefined

/** In place of the native add-on behind the services menu of macOS. */
export function register(callback: (request: Request) => void): void { onRequest = callback }

export function requestService(request: Request): void {
  if (!onRequest) throw new Error('The host did not register in the services menu')
  onRequest(request)
}
