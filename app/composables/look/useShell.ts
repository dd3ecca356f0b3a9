import { useDomainConfig } from '~/composables/service/useDomainConfig'
import { EXTERNAL_ROUTES, HOSTED_ROUTES, PORTAL_ROUTES, SHELL_ROUTES, STANDALONE_ROUTES } from '~/utils/look/route-sets'

export type Design = 'next' | 'classic'

const SUPPORTED_ROUTES = [...SHELL_ROUTES, ...HOSTED_ROUTES, ...STANDALONE_ROUTES, ...PORTAL_ROUTES, ...EXTERNAL_ROUTES]

/** Which design frames the current route, and how. */
export function useShell() {
  const domain = useDomainConfig()
  const { currentRoute } = useRouter()
  const isIn = (routes: string[]) => computed(() => routes.includes(String(currentRoute.value.name)))

  const available = computed(() => domain.value?.design.available === true)
  const design = computed<Design>(() => (available.value ? 'next' : 'classic'))
  const supported = isIn(SUPPORTED_ROUTES)
  const portal = isIn(PORTAL_ROUTES)
  const shell = computed<Design>(() => (portal.value || (design.value === 'next' && supported.value) ? 'next' : 'classic'))

  /** The chat that opens next was started from this assistant's page. */
  function startAssistantChat() {
    useState<string | null>('assistantChatStartedOn').value = String(currentRoute.value.params.slug)
  }

  return {
    available, design, supported, shell, portal,
    hosted: isIn([...HOSTED_ROUTES, ...PORTAL_ROUTES]),
    standalone: isIn(STANDALONE_ROUTES),
    external: isIn(EXTERNAL_ROUTES),
    // An assistant's page as a landing page: switched off.
    assistantCard: computed(() => false),
    startAssistantChat,
  }
}
