const SECRET_KEY_RE = /TOKEN|SECRET|API[_-]?KEY|PASSWORD|PASSWD|PASSPHRASE|CREDENTIAL|PRIVATE[_-]?KEY|ACCESS[_-]?KEY|SESSION[_-]?KEY|AUTH/i

/** The host's own switches, which would change what a child does. */
const HOST_PREFIX_RE = /^(VESK|ELECTRON)_/i

const EXPLICIT_DROP = new Set([
  'NPM_CONFIG__AUTH', 'NPM_CONFIG_AUTHTOKEN', 'GITHUB_TOKEN', 'GH_TOKEN', 'GITLAB_TOKEN',
  'AWS_SESSION_TOKEN', 'AWS_SECRET_ACCESS_KEY', 'AWS_ACCESS_KEY_ID', 'NODE_OPTIONS', 'PYTHONSTARTUP',
])

/** The environment for what runs on the assistant's behalf: no secrets, no questions, no colours. */
export function sanitizeEnv(source: NodeJS.ProcessEnv = process.env): Record<string, string> {
  const env: Record<string, string> = {}
  for (const [name, value] of Object.entries(source)) {
    if (value === undefined || HOST_PREFIX_RE.test(name) || SECRET_KEY_RE.test(name) || EXPLICIT_DROP.has(name.toUpperCase())) continue
    env[name] = value
  }
  return { ...env, CI: '1', GIT_TERMINAL_PROMPT: '0', TERM: 'dumb' }
}
