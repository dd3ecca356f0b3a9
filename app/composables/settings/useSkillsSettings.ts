/*
 * Joins the skills store with the state of one editor. The list is loaded on mount; switching and
 * deleting go straight to the store, and a refusal there ends in a toast instead of an exception.
 * New, edited and imported skills all pass through `edit`, which sets draft, id and open flag
 * together for the page to bind.
 */
import { useRefusalToast } from '~/composables/service/useRefusalToast'
import { useSkillsStore } from '~/stores/skills'
import { parseSkillFile } from '~/utils/assistants/skill-file'
import { type Skill, type SkillDraft, skillSaveErrorText } from '~/utils/assistants/skills'

const SKILL_LIMIT = 30
const LARGEST_FILE = 70_000

/** The user's skills as both designs list, switch, delete and edit them. */
export function useSkillsSettings() {
  const store = useSkillsStore()
  const { t } = useI18n()
  const toast = useToast()
  const refuse = useRefusalToast()
  // With skills already in the store the list shows at once, while the load on mount still runs
  // behind it.
  const loading = ref(!store.loaded)

  onMounted(async () => {
    // The failure is caught here so that `loading` ends either way.
    await store.load(true).catch((failure) => refuse(t('settings.skills.toasts.loadFailed'), '[skills] load:', failure))
    loading.value = false
  })

  const editorOpen = ref(false)
  const editorDraft = shallowRef<Partial<SkillDraft>>()
  const editorId = ref<Skill['id']>()

  // Without an id the earlier one is cleared, so a new or imported draft can't carry the id of the
  // skill edited before it.
  function edit(draft?: Partial<SkillDraft>, id?: Skill['id']) {
    editorDraft.value = draft
    editorId.value = id
    editorOpen.value = true
  }

  async function toggle({ id }: Skill, isActive: boolean) {
    await store.update(id, { is_active: isActive }).catch((failure) => refuse(t('settings.plan.toasts.failed'), '[skills] toggle:', failure, skillSaveErrorText(failure)))
  }

  async function remove({ id }: Skill) {
    await store.remove(id).catch((failure) => refuse(t('settings.skills.toasts.removeFailed'), '[skills] remove:', failure))
  }

  /** Opens the editor with what a chosen SKILL.md holds; nothing is saved before its user says so. */
  async function importFile({ target }: Event) {
    const input = target as HTMLInputElement
    const file = input.files?.[0]
    // The same file can be chosen again.
    input.value = ''
    // Nothing was chosen.
    if (!file) return
    if (file.size > LARGEST_FILE) toast.add({ title: t('settings.toasts.tooBig'), description: t('settings.skills.toasts.tooBigText'), color: 'error', icon: 'i-lucide-x' })
    else edit(parseSkillFile(await file.text(), file.name))
  }

  return {
    store, loading, limitReached: computed(() => store.skills.length >= SKILL_LIMIT),
    editorOpen, editorDraft, editorId, toggle, remove, importFile,
    // Wrapped so that callers can't pass an id.
    openNew: (draft?: Partial<SkillDraft>) => edit(draft),
    openEdit: ({ id, name, description, content }: Skill) => edit({ name, description, content }, id),
  }
}
