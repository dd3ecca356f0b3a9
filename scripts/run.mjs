// `node scripts/run.mjs start`: sets the project up, then runs scripts/start.ts with the project's own Node.
import { spawn } from 'node:child_process'
import { delimiter, join } from 'node:path'
import { root, setUp } from './setup.mjs'

const [name, ...args] = process.argv.slice(2)
setUp()

const nodeFolder = join(root, 'node_modules', 'node', 'bin')
const child = spawn(join(nodeFolder, 'node'), ['--disable-warning=ExperimentalWarning', join(root, 'scripts', `${name}.ts`), ...args], {
  cwd: root,
  stdio: 'inherit',
  env: { ...process.env, PATH: [nodeFolder, join(root, 'node_modules', '.bin'), process.env.PATH].join(delimiter) },
})
// Ctrl+C reaches the child by itself; a signal to this process alone is handed on.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => { if (signal !== 'SIGINT') child.kill(signal) })
child.on('exit', (code, signal) => process.exit(signal ? 1 : code ?? 1))
