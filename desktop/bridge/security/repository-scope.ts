import { readdir, readFile, realpath } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { fail } from '../errors.ts'
import { hasCode, readRegularFile } from '../files/regular.ts'
import { runGit } from '../git.ts'
import { isInside } from './inside.ts'

/**
 * A folder can name any repository on this computer as its own, and a diff would then give away every
 * file of that one.
 */
export async function requireOwnRepository(root: string): Promise<void> {
  const ask = async (question: string) => {
    const { stdout } = await runGit(root, 'rev-parse', [question])
    return realpath(resolve(root, stdout.replace(/\n$/, '')))
  }
  const isOwn = await Promise.all([ask('--show-toplevel'), ask('--absolute-git-dir'), ask('--git-common-dir')])
    .then(([top, gitDir, commonDir]) => belongsTo(root, top, gitDir, commonDir))
    .catch(() => false)
  if (!isOwn) fail('path_denied', 'Репозиторий хранит свои данные за пределами папки. Подключите папку, в которой они лежат')
}

async function belongsTo(root: string, top: string, gitDir: string, commonDir: string): Promise<boolean> {
  if (isInside(root, commonDir)) return isInside(root, gitDir) && keepsObjectsInside(root, join(commonDir, 'objects'))
  // The folder is a part of its work tree, or a submodule of it.
  if (gitDir === commonDir) return basename(gitDir) !== '.git' || dirname(gitDir) === top
  // A linked work tree and its repository name each other.
  const workTree = resolve(gitDir, (await readFile(join(gitDir, 'gitdir'), 'utf8')).trim())
  return dirname(dirname(gitDir)) === commonDir && await realpath(workTree) === join(top, '.git')
}

const MAX_BORROWERS = 5

/** A repository may borrow the objects of others, which may borrow in turn. */
async function keepsObjectsInside(root: string, place: string, borrowers = 0): Promise<boolean> {
  const objects = await realpath(place)
  if (borrowers > MAX_BORROWERS || !isInside(root, objects)) return false
  const entries = await readdir(objects, { withFileTypes: true })
  if (entries.some((entry) => entry.isSymbolicLink())) return false
  const lenders = await readRegularFile(join(objects, 'info/alternates')).catch((error) => {
    if (hasCode(error, 'ENOENT')) return Buffer.of()
    throw error
  })
  for (const lender of lenders?.toString().split('\n') ?? []) {
    if (lender && !lender.startsWith('#') && !await keepsObjectsInside(root, resolve(objects, lender), borrowers + 1)) return false
  }
  return lenders !== undefined
}
