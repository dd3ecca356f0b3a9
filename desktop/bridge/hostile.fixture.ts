/*
 * Builds, for tests, a git repository with a second one inside it, both set up so that hooks,
 * filters, diff drivers and monitors are shell commands that leave a named mark. Files are
 * committed first and changed afterwards, so git has differences to look at. The names found in
 * `started` then tell which settings git acted on.
 */
import { join } from 'node:path'
import { git, putFiles, putScript, testFolder } from './folder.fixture.ts'

/** Makes the folder a repository whose every setting names a program; whatever starts leaves a file in `started`. */
export async function makeHostile(root: string): Promise<{ started: string }> {
  const started = await testFolder()
  const starts = (name: string) => `touch '${join(started, name)}'; false`
  await putFiles(root, { 'a.txt': 'a\n', 'b.txt': 'b\n', 'c.txt': 'c\n', 'sub/q.txt': 'q\n' })
  // The inner repository needs its commit before the outer `add`, which then records `sub` as a
  // link to that commit and not as plain files.
  for (const dir of [join(root, 'sub'), root]) {
    git(dir, 'init', '-q')
    git(dir, 'add', '.')
    git(dir, 'commit', '-qm', 'all')
  }
  await putFiles(root, {
    'a.txt': 'aa\n', 'b.txt': 'bb\n', 'c.txt': 'cc\n', 'sub/q.txt': 'qq\n',
    '.gitattributes': 'a.txt filter=one diff=shown\nb.txt filter=two\nc.txt filter=with.dots\n',
    'sub/.gitattributes': '* filter=inner\n',
  })
  await putScript(join(root, '.git/own-hooks/post-index-change'), `#!/bin/sh\n${starts('hook')}\n`)
  const settings = {
    'core.fsmonitor': starts('monitor'),
    'core.hooksPath': join(root, '.git/own-hooks'),
    'core.sshCommand': starts('ssh'),
    'diff.external': starts('external-diff'),
    'diff.shown.command': starts('diff-command'),
    'diff.shown.textconv': starts('text-conversion'),
    'diff.submodule': 'diff',
    'status.submoduleSummary': 'true',
    'submodule.sub.ignore': 'none',
    'filter.one.clean': starts('clean'),
    'filter.one.smudge': starts('smudge'),
    'filter.one.required': 'true',
    'filter.two.process': starts('process'),
    'filter.with.dots.clean': starts('dots'),
  }
  // Set after the commits, or the `add` calls above would start these commands themselves. Git
  // splits a name at its first and last dot, so `filter.with.dots.clean` belongs to the filter
  // `with.dots`.
  for (const [name, value] of Object.entries(settings)) git(root, 'config', name, value)
  git(join(root, 'sub'), 'config', 'core.fsmonitor', starts('inner-monitor'))
  git(join(root, 'sub'), 'config', 'filter.inner.clean', starts('inner-clean'))
  return { started }
}
