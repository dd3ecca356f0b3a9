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

/** The stand-in service answers for all parts at one address. */
export function endpointsOf(serviceUrl: string): Endpoints {
  const { origin, hostname, port, protocol } = new URL(serviceUrl)
  const reverb = { key: REALTIME_KEY, host: hostname, port, scheme: protocol.slice(0, -1), path: '/ws' }
  const host = {
    domain: DOMAIN,
    apiUrl: `${origin}/api/user`, backUrl: origin, storageUrl: `${origin}/storage`, chatUrl: `${origin}/chat-service`,
    webUrl: origin, agentUrl: `${origin}/agent`, bridgeUrl: `${origin.replace(/^http/, 'ws')}/bridge/v1`,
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
