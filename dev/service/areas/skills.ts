/*
 * Lists, adds, edits and deletes the user's skills, kept in one list per service. Adding and
 * editing both go through `check` before the list changes, so a refused request leaves it as it
 * was.
 */
import { type Area, found, kept, refuse } from '../area.ts'
import type { Service } from '../service.ts'

interface Skill { id: number; name: string; description: string; content: string; is_active: boolean }

const LIMIT = 30
/**
 * Starts and ends with a letter or digit, with up to 62 characters between them, hence 64 in all.
 * The optional group lets a single letter pass, while 'a-' fails.
 */
const NAME = /^[\p{L}\p{N}](?:[\p{L}\p{N} -]{0,62}[\p{L}\p{N}])?$/u

export const skills = kept((): Skill[] => [
  { id: 1, name: 'Отчёт для руководства', description: 'Когда я прошу отчёт или сводку для руководства', content: 'Начни с вывода. Дальше — три цифры и одно решение, которое нужно принять. Не больше страницы.', is_active: true },
  { id: 2, name: 'Проверка переводов', description: 'Когда я присылаю перевод и просьбу проверить', content: 'Сравни с оригиналом по смыслу. Отметь места, где по-русски так не говорят, и предложи замену.', is_active: false },
])

export default {
  user: {
    'GET /skills': ({ service }) => ({ data: skills(service) }),
    'POST /skills': ({ service, body }) => {
      const list = skills(service)
      if (list.length >= LIMIT) refuse(422, `Skill limit of ${LIMIT} is reached`)
      // The body is spread first so that it can't set `id` or `is_active`. Ids 1 and 2 give 3; the
      // 0 makes an empty list start at 1.
      const skill = { ...body<Omit<Skill, 'id' | 'is_active'>>(), id: Math.max(0, ...list.map(({ id }) => id)) + 1, is_active: true }
      check(service, skill)
      list.push(skill)
      return { data: skill }
    },
    'PUT /skills/:id': ({ service, params, body }) => {
      const skill = skillOf(service, params.id)
      // Checks a merged copy, so a body without a name is tested with the present one.
      check(service, { ...skill, ...body<Partial<Skill>>() })
      return { data: Object.assign(skill, body<Partial<Skill>>()) }
    },
    'DELETE /skills/:id': ({ service, params }) => { skills(service).splice(skills(service).indexOf(skillOf(service, params.id)), 1) },
  },
} satisfies Area

/**
 * Relies on `refuse` to end the request. The skill's own id is skipped, so saving it under an
 * unchanged name is no clash.
 */
function check(service: Service, { id, name }: Skill) {
  if (!NAME.test(name)) refuse(422, 'Проверьте название', { errors: { name: ['Буквы, цифры, пробелы и дефис, до 64 символов'] } })
  if (skills(service).some((other) => other.id !== id && other.name === name)) refuse(422, 'Название занято', { errors: { name: ['The name has already been taken.'] } })
}

function skillOf(service: Service, id: string | undefined): Skill {
  return found(skills(service).find((skill) => skill.id === Number(id)), 'Такого скилла нет')
}
