// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { useMcpServersStore } from '~/stores/mcpServers'
import { useSkillsStore } from '~/stores/skills'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

/**
 * Each save below changes one field of this draft, so that field alone decides whether the stored
 * skill is overwritten.
 */
const draft = { name: 'Отчёт', description: 'когда', content: 'что' }

beforeEach(() => {
  resetNuxt({ apiUrl: 'https://api.example' })
})

test('the list is asked once for everybody, and again only when forced', async () => {
  const asked = answerRequests({ 'GET /skills': { data: [] } })
  const store = useSkillsStore()
  // The two calls start together, so the forced one joins the request already running instead of
  // starting a second.
  await Promise.all([store.load(), store.load(true)])
  await store.load()
  expect(asked).toHaveLength(1)
  await store.load(true)
  expect(asked).toHaveLength(2)
})

test('saving overwrites the skill of exactly that name, else makes a new one', async () => {
  const asked = answerRequests({
    'GET /skills': { data: [{ id: 7, ...draft, is_active: true }] },
    'PUT /skills/7': ({ body }: { body: object }) => ({ data: { id: 7, is_active: true, ...body } }),
    'POST /skills': ({ body }: { body: object }) => ({ data: { id: 8, is_active: true, ...body } }),
  })
  const store = useSkillsStore()
  await store.load()
  await store.save({ ...draft, content: 'иначе' })
  // Names are compared with case, so `отчёт` doesn't match `Отчёт` and goes out as a POST.
  await store.save({ ...draft, name: 'отчёт' })
  expect(asked.slice(1)).toEqual(['PUT /skills/7', 'POST /skills'])
  expect(store.skills.map(({ id, content }) => [id, content])).toEqual([[7, 'иначе'], [8, 'что']])
})

test('names of tool servers are asked once for each chat, also after a failure, until the connectors change', async () => {
  const answers: Record<string, unknown> = { 'GET /chats/a/mcp-servers': { data: [{ key: '3f9a1c07', name: 'Календарь' }] } }
  const asked = answerRequests(answers)
  const { names, ensure, invalidate } = useMcpServersStore()
  // The two equal calls share one request; an empty chat id or an empty list of keys asks nothing.
  await Promise.all([ensure('a', ['3f9a1c07']), ensure('a', ['3f9a1c07']), ensure('', ['00000000']), ensure('b', [])])
  // The name learnt through chat `a` serves chat `b` too, so nothing is asked here.
  await ensure('b', ['3f9a1c07'])
  expect(names.get('3f9a1c07')?.name).toBe('Календарь')
  expect(asked).toEqual(['GET /chats/a/mcp-servers'])

  // Chat `b` has no prepared answer, so this request fails without `ensure` rejecting, and the
  // repeat doesn't ask again.
  await ensure('b', ['00000000'])
  await ensure('b', ['00000000'])
  expect(asked).toHaveLength(2)
  invalidate()
  await ensure('b', ['00000000'])
  expect(asked).toHaveLength(3)
  // Invalidating allows a new request but keeps the names already known.
  expect(names.size).toBe(1)
})
