/** What whoever starts the stand-in shell may choose; it travels in one environment variable. */
export interface ShellSettings {
  isHeadless: boolean
  /** The host's own folder, as Electron gets it on its command line. */
  appFolder: string
  /** Lets a test's own driver join in. */
  hasDebuggingPort: boolean
  /** Gives the preload bridge to frames inside a page too, as a page that broke out of its frame would have it. */
  hasBridgeInSubFrames: boolean
  isPackaged: boolean
  isOpenedAtLogin: boolean
  /** Files that the system opens with the app before it is ready. */
  openedFiles: string[]
  isDark: boolean
  languages: string[]
  /** The host then takes its other branches; the program itself stays on this system. */
  platform: NodeJS.Platform
  displays: { x: number; y: number; width: number; height: number }[]
  busyShortcuts: string[]
  hasKeyStore: boolean
  /** A Mac refuses an update that it has fetched, or that it was told to install. */
  updateFailsAt: 'download' | 'install' | null
}

export const SETTINGS_VARIABLE = 'VESK_STAND_IN_SHELL'

const given = JSON.parse(process.env[SETTINGS_VARIABLE] ?? '{}') as Partial<ShellSettings>

export const settings: ShellSettings = {
  isHeadless: true,
  appFolder: process.cwd(),
  hasDebuggingPort: false,
  hasBridgeInSubFrames: false,
  isPackaged: false,
  isOpenedAtLogin: false,
  openedFiles: [],
  isDark: false,
  languages: ['ru-RU', 'en-US'],
  platform: process.platform,
  displays: [{ x: 0, y: 0, width: 1920, height: 1080 }],
  busyShortcuts: [],
  hasKeyStore: true,
  updateFailsAt: null,
  ...given,
}
