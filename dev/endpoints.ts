/** Where the parts of a service stand: once as the host knows them, once as the interface does. */
export interface Endpoints {
  host: {
    domain: string; apiUrl: string; backUrl: string; storageUrl: string; chatUrl: string; webUrl: string
    agentUrl: string; bridgeUrl: string; updatesUrl: string; chromeExtensionUrl: string; reverb: Realtime
  }
  /** Laid over the runtime configuration that the build wrote into the shell page. */
  page: Record<string, string>
}

interface Realtime { key: string; host: string; port: string; scheme: string; path: string }

const DOMAIN = 'vesk.linux'
const REALTIME_KEY = 'vesklocalrealtime001'

/**
 * The stand-in service answers for all parts at one port. Pages and files go by the name `localhost`, the APIs
 * by the address: so they are other origins than the page, as they are in earnest.
 */
export function endpointsOf(port: number): Endpoints {
  const web = `http://localhost:${port}`
  const api = `http://127.0.0.1:${port}`
  const reverb = { key: REALTIME_KEY, host: '127.0.0.1', port: String(port), scheme: 'http', path: '/ws' }
  const host = {
    domain: DOMAIN,
    apiUrl: `${api}/api/user`, backUrl: api, storageUrl: `${web}/storage`, chatUrl: `${api}/chat-service`,
    webUrl: web, agentUrl: `${api}/agent`, bridgeUrl: `ws://127.0.0.1:${port}/bridge/v1`,
    updatesUrl: '', chromeExtensionUrl: '', reverb,
  }
  return { host, page: pageConfig(host) }
}

/** The same endpoints under the names of the interface's runtime configuration. */
export function pageConfig(host: Endpoints['host']): Record<string, string> {
  return {
    veskDomain: host.domain, apiUrl: host.apiUrl, storageUrl: host.storageUrl, externalUrl: host.webUrl,
    chatUrl: host.chatUrl, webUrl: host.webUrl, agentApiUrl: host.agentUrl, agentApiDocsUrl: `${host.agentUrl}/docs`,
    downloadsUrl: host.storageUrl,
    reverbKey: host.reverb.key, reverbHost: host.reverb.host, reverbPort: host.reverb.port,
    reverbScheme: host.reverb.scheme, reverbPath: host.reverb.path,
  }
}
