import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** Says nothing of the package when it fetches what was missing beside it: so that one goes in once more. */
const SCRIPT = 'dpkg -i "$1" || { apt-get install -f -y && dpkg -i "$1"; }'
/** The user sent the question for the password away, or nobody could ask it. */
const REFUSED = [126, 127]

/** Asks for the administrator's password once, and waits for it without holding the app. */
export async function installDeb(file: string, pkexec = '/usr/bin/pkexec'): Promise<void> {
  const running = promisify(execFile)(pkexec, ['/bin/sh', '-c', SCRIPT, 'sh', file], { maxBuffer: Infinity })
  // A package that asks something gets no answer, instead of waiting for one.
  running.child.stdin?.end()
  await running.catch(({ code, stderr, message }: { code: unknown; stderr: string; message: string }) => {
    if (REFUSED.includes(code as number)) throw new Error('Обновление не установлено: не введён пароль администратора')
    throw new Error(stderr.trim() || message)
  })
}
