/** Instructions that the user keeps; the assistant loads them when their description fits. */
export interface Skill extends SkillDraft {
  id: number | string
  is_active: boolean
}

export interface SkillDraft { name: string; description: string; content: string }

export const SKILL_NAME_LIMIT = 64
export const SKILL_DESCRIPTION_LIMIT = 1024
export const SKILL_CONTENT_LIMIT = 65_536

/**
 * A letter or digit at each end and up to 62 characters between them make 1 + 62 + 1 = 64, so this
 * has to change together with `SKILL_NAME_LIMIT`. A single character passes because the rest is
 * optional.
 */
const NAME = /^[\p{L}\p{N}](?:[\p{L}\p{N} -]{0,62}[\p{L}\p{N}])?$/u

export function isSkillName(name: string): boolean {
  return NAME.test(name.trim())
}

/**
 * Lengths are measured before trimming, so outer spaces count towards the limits of description
 * and content, though not towards the name's.
 */
export function isWholeSkill({ name, description, content }: SkillDraft): boolean {
  return isSkillName(name)
    && description.trim() !== '' && description.length <= SKILL_DESCRIPTION_LIMIT
    && content.trim() !== '' && content.length <= SKILL_CONTENT_LIMIT
}

export function trimmedSkill({ name, description, content }: SkillDraft): SkillDraft {
  return { name: name.trim(), description: description.trim(), content: content.trim() }
}

interface Refusal { message?: string; errors?: Record<string, string[]> }

/** Why a skill wasn't saved, in a sentence for the user. */
export function skillSaveErrorText(failure: unknown): string {
  // Whatever was thrown may come in: without `data` both fields are undefined and the general
  // sentence at the end is used.
  const { message, errors } = (failure as { data?: Refusal } | null)?.data ?? {}
  const reason = Object.values(errors ?? {})[0]?.[0]
  // Comes before the limit, since a refusal may carry both.
  if (reason && /taken|занят/.test(reason)) return 'Скилл с таким названием уже есть.'
  if (message?.startsWith('Skill limit')) return 'Больше 30 скиллов сохранить нельзя — удалите ненужные.'
  return reason ?? 'Не получилось сохранить скилл. Попробуйте ещё раз.'
}
