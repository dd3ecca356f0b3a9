import { expect, test } from 'vitest'
import { summarizeCall } from './summary.ts'

test.each([
  ['list_dir', undefined, '.'],
  ['list_dir', { path: 'src' }, 'src'],
  ['search_files', { pattern: 'a' }, 'a'],
  ['search_files', { pattern: 'a', glob: '*.ts' }, 'a  в *.ts'],
  ['git_diff', {}, '(рабочая копия)'],
  ['git_diff', { staged: true }, '(staged)'],
  ['git_diff', { staged: true, path: 'a' }, 'a'],
  ['git_status', { path: 'a' }, ''],
  ['run_command', { command: 'ls' }, 'ls'],
  ['job_stop', { jobId: 'job_1' }, 'job_1'],
  ['read_file', { path: 1 }, ''],
  ['fly', 'away', ''],
])('%s %j is shown as %j', (tool, params, text) => {
  expect(summarizeCall(tool, params)).toBe(text)
})
