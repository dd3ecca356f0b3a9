/** Secrets of every kind that is known, made up here so that no scanner takes them for a leak. */
export interface PlantedSecret { kind: string; secret: string; /** As it would stand in a file or an output. */ text: string }

const mixed = (length: number) => 'aB3dE6gH9kL2'.repeat(10).slice(0, length)
const upper = (length: number) => mixed(length).toUpperCase()

/** Every line of a key can be told from the others. */
const keyLines = [...'abcdefghijkl'].map((letter) => letter + mixed(63)).join('\n')

const whole = (kind: string, secrets: string[]): PlantedSecret[] => secrets.map((secret) => ({ kind, secret, text: secret }))
const named = (kind: string, before: string[], after = ''): PlantedSecret[] =>
  before.map((name) => ({ kind, secret: mixed(24), text: `${name}${mixed(24)}${after}` }))

export const SECRETS: PlantedSecret[] = [
  ...whole('private-key', ['', 'RSA ', 'EC ', 'DSA ', 'OPENSSH ', 'ENCRYPTED '].map((label) =>
    `-----BEGIN ${label}PRIVATE KEY-----\n${keyLines}\n${mixed(10)}==\n-----END ${label}PRIVATE KEY-----`)),
  ...whole('anthropic-key', [`sk-${'ant'}-api03-${mixed(40)}`]),
  ...whole('api-key', [`sk-${mixed(48)}`, `sk-proj-${mixed(40)}`]),
  ...whole('stripe-key', ['sk', 'rk'].map((prefix) => `${prefix}_${'live'}_${mixed(24)}`)),
  ...whole('aws-key', ['AKIA', 'ASIA'].map((prefix) => prefix + upper(16))),
  ...whole('github-token', ['p', 'o', 'u', 's', 'r'].map((sort) => `gh${sort}_${mixed(36)}`)),
  ...whole('github-token', [`github_pat_${mixed(22)}_${mixed(59)}`]),
  ...whole('gitlab-token', [`glpat-${mixed(20)}`]),
  ...whole('google-key', [`AIza${mixed(35)}`]),
  ...whole('telegram-token', [`12345678:AA${mixed(33)}`, `1234567890:AA${mixed(33)}`]),
  ...whole('slack-token', ['xoxb', 'xoxa', 'xoxp', 'xoxr', 'xoxs', 'xapp'].map((prefix) => `${prefix}-1234567890-${mixed(24)}`)),
  ...whole('jwt', [`eyJ${mixed(30)}.${mixed(60)}.${mixed(43)}`]),
  ...named('bearer', ['Authorization: Bearer ', 'bearer\t', 'BEARER  ']),
  ...named('secret', [
    'secret=', 'CLIENT_SECRET: ', 'token = ', 'my.token.v2=', 'passwd:', 'PASSWORD=', 'api_key=', 'apikey: ', 'API-KEY=',
    'access_key=', 'accessKey: ', 'auth_token=', 'private-key=', 'credential=', 'db-credentials: ',
  ]),
  // The value stands in a line of its own.
  ...named('secret', ['password:\n\n\n\n\n  ']),
  ...named('secret', ['{"password": "', '{"api_key":"'], '"}'),
  ...named('secret', ['"{\\"token\\": \\"'], '\\"}"'),
  ...named('secret', ["{'access_token': '"], "'}"),
]
