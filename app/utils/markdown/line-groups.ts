const GROUP_LINES = 50

/** Cuts the markup of code after every fifty lines; a mark that reaches over a cut is closed and opened again. */
export function inLineGroups(markup: string): string[] {
  const groups: string[] = []
  const open: string[] = []
  let group = ''
  let start = 0
  let lines = 0
  for (const { 0: found, index } of markup.matchAll(/<[^>]*>|\n/g)) {
    if (found === '</span>') open.pop()
    else if (found !== '\n') open.push(found)
    else if (++lines % GROUP_LINES === 0) {
      groups.push(group + markup.slice(start, index + 1) + '</span>'.repeat(open.length))
      group = open.join('')
      start = index + 1
    }
  }
  return [...groups, group + markup.slice(start)]
}
