import { join } from 'node:path'
import { writeFileAtomic } from '../files/atomic-write.ts'
import { readRegularFile } from '../files/regular.ts'

/**
 * The rights of files as they were last seen, where they aren't the usual ones: git keeps only whether
 * a file may run, and a private file must not come back readable by everybody.
 */
export class Modes {
  private readonly file: string
  private readonly known: Map<string, number>
  private isChanged = false

  private constructor(file: string, known: Map<string, number>) {
    this.file = file
    this.known = known
  }

  static async load(dir: string): Promise<Modes> {
    const file = join(dir, 'modes.json')
    const text = (await readRegularFile(file).catch(() => undefined))?.toString('utf8')
    try {
      return new Modes(file, new Map(Object.entries(JSON.parse(text ?? '{}') as Record<string, number>)))
    } catch {
      return new Modes(file, new Map())
    }
  }

  note(path: string, mode: number): void {
    const rights = mode & 0o777
    if (rights === usual(Boolean(mode & 0o100))) this.isChanged = this.known.delete(path) || this.isChanged
    else if (this.known.get(path) !== rights) {
      this.known.set(path, rights)
      this.isChanged = true
    }
  }

  /** For a file that comes back where none is now. */
  of(path: string, isExecutable: boolean): number {
    return withExecution(this.known.get(path) ?? usual(isExecutable), isExecutable)
  }

  async save(): Promise<void> {
    if (this.isChanged) await writeFileAtomic(this.file, JSON.stringify(Object.fromEntries(this.known)), undefined, 0o600)
    this.isChanged = false
  }
}

const UMASK = process.umask()

/** Whoever may read the file may run it, or nobody may. */
export function withExecution(mode: number, isExecutable: boolean): number {
  const rights = mode & 0o777
  if (isExecutable === Boolean(rights & 0o100)) return rights
  return isExecutable ? rights | ((rights & 0o444) >> 2) : rights & ~0o111
}

function usual(isExecutable: boolean): number {
  return (isExecutable ? 0o777 : 0o666) & ~UMASK
}
