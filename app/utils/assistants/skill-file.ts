import type { SkillDraft } from '~/utils/assistants/skills'

// A closing line may carry more than its hyphens; nothing at all between the markers is no front matter.
const FRONT_MATTER = /^---\r?\n(?!---)([\s\S]*?)\r?\n---\r?\n?/

/** Reads a SKILL.md file: `key: value` lines between hyphens, then the instruction. Checks nothing. */
export function parseSkillFile(text: string, fileName = ''): SkillDraft {
  const source = text.replace(/^\uFEFF/, '')
  const frontMatter = FRONT_MATTER.exec(source)
  const fields = readFields(frontMatter?.[1] ?? '')
  return {
    name: fields.get('name') || nameFromFile(fileName),
    description: fields.get('description') ?? '',
    content: source.slice(frontMatter?.[0].length ?? 0).trim(),
  }
}

function readFields(lines: string): Map<string, string> {
  const fields = new Map<string, string>()
  for (const line of lines.split(/\r?\n/)) {
    const [, key, value] = /^([\w-]+):(.*)$/s.exec(line) ?? []
    if (key) fields.set(key, withoutQuotes(value!.trim()))
  }
  return fields
}

function withoutQuotes(value: string): string {
  return /^(["'])(.*)\1$/s.exec(value)?.[2] ?? value
}

function nameFromFile(fileName: string): string {
  const name = fileName.replace(/\.md$/i, '')
  return /^skill$/i.test(name) ? '' : name.replace(/[^\p{L}\p{N} -]+/gu, ' ').trim()
}
