const GRAMMARS: Record<string, string> = { vue: 'html', ts: 'js', py: 'python' }
const EXTENSIONS: Record<string, string> = {
  html: 'html', css: 'css', js: 'js', javascript: 'js', ts: 'ts', typescript: 'ts',
  php: 'php', py: 'py', python: 'py', diff: 'diff', sh: 'sh', bash: 'sh',
}

/** The name under which the highlighter knows the language of a fence. */
export function grammarOf(lang = ''): string {
  const name = lang.trim()
  return Object.hasOwn(GRAMMARS, name) ? GRAMMARS[name]! : name
}

export function codeFileName(lang = ''): string {
  const name = lang.trim()
  return `code.${Object.hasOwn(EXTENSIONS, name) ? EXTENSIONS[name] : 'txt'}`
}

/** Code that was cut out of something deeper loses the indent of its first line. */
export function dedent(code: string): string {
  const indent = /^ +/.exec(code)?.[0]
  if (!indent) return code
  return code.split('\n').map((line) => line.startsWith(indent) ? line.slice(indent.length) : line).join('\n')
}
