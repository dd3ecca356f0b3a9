export interface RequestSignature {
  /** Addresses of the services that want to know which client is asking. */
  services: string[]
  headers: Record<string, string>
  /** The page's own address, against which relative ones resolve. */
  page: string
}

/** What `fetch` gets in place of its arguments: requests to the services carry the signature, others stay untouched. */
export function signRequest(input: RequestInfo | URL, init: RequestInit | undefined, signature: RequestSignature): [RequestInfo | URL, RequestInit?] {
  const origins = signature.services.map((address) => originOf(address, signature.page)).filter(Boolean)
  const request = input instanceof Request ? input : undefined
  if (!origins.includes(originOf(request?.url ?? String(input), signature.page))) return [input, init]

  if (request && !init) {
    const copy = new Request(request)
    for (const [name, value] of Object.entries(signature.headers)) copy.headers.set(name, value)
    return [copy]
  }
  const headers = new Headers(init?.headers ?? request?.headers)
  for (const [name, value] of Object.entries(signature.headers)) headers.set(name, value)
  return [input, { ...init, headers }]
}

function originOf(address: string, page: string): string | undefined {
  if (!address) return undefined
  try {
    return new URL(address, page).origin
  } catch {
    return undefined
  }
}
