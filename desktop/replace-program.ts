import { chmodSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'

/** Puts a new version in the place of an AppImage. The old one goes only when the new one stands, whole, beside it. */
export function replaceProgram(program: string, next: string): void {
  const beside = `${program}.new`
  try {
    writeFileSync(beside, readFileSync(next), { flush: true })
    chmodSync(beside, 0o755)
    renameSync(beside, program)
  } catch (error) {
    rmSync(beside, { force: true })
    throw error
  }
  rmSync(next, { force: true })
}
