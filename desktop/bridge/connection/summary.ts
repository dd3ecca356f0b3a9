/** Nothing that a tool takes is longer; the parameters have not been checked yet, and the list keeps what it shows. */
const MAX_CHARS = 8192

/** A call in a few words, for the list of recent calls. */
export function summarizeCall(tool: string, params: unknown): string {
  const given = typeof params === 'object' && params ? params as Record<string, unknown> : {}
  const text = (key: string) => (typeof given[key] === 'string' ? given[key].slice(0, MAX_CHARS) : '')
  switch (tool) {
    case 'list_dir': return text('path') || '.'
    case 'find_files': return text('glob')
    case 'search_files': return text('glob') ? `${text('pattern')}  в ${text('glob')}` : text('pattern')
    case 'git_diff': return text('path') || (given.staged ? '(staged)' : '(рабочая копия)')
    case 'git_status':
    case 'checkpoint_list':
    case 'job_list':
    case 'device_info': return ''
    case 'checkpoint_restore': return text('id')
    case 'run_command': return text('command')
    case 'job_output':
    case 'job_stop': return text('jobId')
    default: return text('path')
  }
}
