/** Where the service's parts stand; an empty text means that this build lacks the part. */
export interface VeskEndpoints {
  domain: string
  apiUrl: string
  backUrl: string
  storageUrl: string
  chatUrl: string
  webUrl: string
  agentUrl: string
  bridgeUrl: string
  updatesUrl: string
  chromeExtensionUrl: string
  reverb: { key: string; host: string; port: string; scheme: string; path: string }
}

export interface BuildSettings {
  version: string
  contour: 'prod' | 'dev' | 'local'
  endpoints: VeskEndpoints
  /** In place of the usual data folder, for a service that forgets: what is kept of it would be wrong at the next start. */
  dataFolder?: string
}

/** Written in when the host is built; a module that runs from its source has the plain settings below. */
declare const __VESK_BUILD__: BuildSettings | undefined

const plain: BuildSettings = {
  version: '0.0.0',
  contour: 'local',
  endpoints: {
    domain: '', apiUrl: '', backUrl: '', storageUrl: '', chatUrl: '', webUrl: '', agentUrl: '', bridgeUrl: '',
    updatesUrl: '', chromeExtensionUrl: '', reverb: { key: '', host: '', port: '', scheme: '', path: '' },
  },
}
const build = typeof __VESK_BUILD__ === 'undefined' ? plain : __VESK_BUILD__
const PRODUCTION_ID = 'ved.oduvid.edodize'

export const APP_NAME = 'Vesk Ai'
export const CONTOUR = build.contour
export const APP_ID = CONTOUR === 'prod' ? PRODUCTION_ID : `${PRODUCTION_ID}.${CONTOUR}`
export const APP_VERSION = build.version
export const VESK_ENDPOINTS = build.endpoints
export const OWN_DATA_FOLDER = build.dataFolder
