import { compile, globToRegExpSource } from './glob.ts'

/** Files with secrets: no tool reads, writes or lists them, not even when the user approved the call. */
const DENY_BASENAME_GLOBS = [
  '.env', '.env.*', '*.pem', '*.key', 'id_rsa*', 'id_ed25519*', 'id_ecdsa*', 'id_dsa*', '*.p12', '*.pfx',
  '*.keystore', '*.jks', '.npmrc', '.netrc', '_netrc', '.pgpass', 'credentials*',
]
const DENY_PATH_GLOBS = ['.git/config', '.aws/**', '.ssh/**', '.gnupg/**', '.docker/config.json', '.config/vesk/**']
const DENY_DIR_NAMES = ['.ssh', '.aws', '.gnupg']

const anyOf = (globs: string[]) => globs.map((glob) => globToRegExpSource(glob)).join('|')

/** All lists at once: a listing asks this for every entry. */
const DENIED = compile(`(?:^|/)(?:(?:${anyOf([...DENY_BASENAME_GLOBS, ...DENY_PATH_GLOBS])})$|(?:${anyOf(DENY_DIR_NAMES)})(?:/|$))`, false)

/** For a path relative to the folder, with either separator. */
export function isDeniedPath(rel: string): boolean {
  return DENIED.test(rel.includes('\\') || /\/(\.?\/|\.?$)|^\.\//.test(rel) ? tidy(rel) : rel)
}

/** For an entry of a directory that isn't denied itself: no pattern looks further back than these. */
export function isDeniedEntry(rel: string): boolean {
  return isDeniedPath(rel.slice(rel.lastIndexOf('/', rel.lastIndexOf('/', rel.lastIndexOf('/') - 1) - 1) + 1))
}

/** The same list for git's own path filters. */
export const DENIED_PATHSPECS = [
  ...DENY_BASENAME_GLOBS, ...DENY_PATH_GLOBS, ...DENY_DIR_NAMES.map((name) => `${name}/**`),
].map((glob) => `:(exclude,icase,glob)**/${glob}`)

function tidy(rel: string): string {
  return rel.replaceAll('\\', '/').split('/').filter((segment) => segment && segment !== '.').join('/')
}
