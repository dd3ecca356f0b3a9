/*
 * Keeps the user's skills in memory in step with the service. Each change is sent first, and the
 * list is altered once the answer has arrived, so a failed request leaves it as it was. `save`
 * chooses between `update` and `create` by looking for the name in the loaded list, which is why
 * `load` has to come before it.
 */
import { defineStore } from 'pinia'
import { buildApiOptions } from '~/composables/service/requestOptions'
import type { Skill, SkillDraft } from '~/utils/assistants/skills'
import { joinRunning } from '~/utils/kit/join-running'

/** The user's skills. Who saves loads them first, so that a skill of the same name is found. */
export const useSkillsStore = defineStore('skills', () => {
  const skills = shallowRef<Skill[]>([])
  const loaded = ref(false)

  // A forced load joins a request that is already running. `loaded` is set after the answer, so
  // after a failed first load the next call asks again.
  const request = joinRunning(async () => {
    const { data } = await $fetch<{ data: Skill[] }>('/skills', buildApiOptions())
    skills.value = data
    loaded.value = true
  })

  async function load(force = false): Promise<void> {
    if (!loaded.value || force) await request()
  }

  function byName(name: string): Skill | undefined {
    return skills.value.find((skill) => skill.name === name)
  }

  async function create(draft: SkillDraft): Promise<Skill> {
    const { data } = await $fetch<{ data: Skill }>('/skills', buildApiOptions({ method: 'POST', body: { ...draft } }))
    // A `shallowRef` reacts to a new array, not to a push into the old one.
    skills.value = [...skills.value, data]
    return data
  }

  async function update(id: Skill['id'], changes: Partial<Omit<Skill, 'id'>>): Promise<Skill> {
    const { data } = await $fetch<{ data: Skill }>(`/skills/${id}`, buildApiOptions({ method: 'PUT', body: changes }))
    skills.value = skills.value.map((skill) => skill.id === id ? data : skill)
    return data
  }

  async function remove(id: Skill['id']): Promise<void> {
    await $fetch(`/skills/${id}`, buildApiOptions({ method: 'DELETE' }))
    skills.value = skills.value.filter((skill) => skill.id !== id)
  }

  /** A skill of the same name is overwritten. */
  async function save(draft: SkillDraft): Promise<Skill> {
    const known = byName(draft.name)
    return known ? update(known.id, { ...draft }) : create(draft)
  }

  return { skills, loaded, load, byName, create, update, remove, save }
})
