// `node scripts/run.mjs start`: sets the project up, then runs scripts/start.ts with the project's own Node.
import { delimiter, join } from 'node:path'
import { root, runToEnd, setUp } from './setup.mjs'

const [name, ...args] = process.argv.slice(2)
await setUp()

const nodeFolder = join(root, 'node_modules', 'node', 'bin')
process.exit(await runToEnd(join(nodeFolder, 'node'), ['--disable-warning=ExperimentalWarning', join(root, 'scripts', `${name}.ts`), ...args], {
  // The channel tells a script that this process is gone, even if it was killed.
  stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
  env: { ...process.env, PATH: [nodeFolder, join(root, 'node_modules', '.bin'), process.env.PATH].join(delimiter) },
}))
