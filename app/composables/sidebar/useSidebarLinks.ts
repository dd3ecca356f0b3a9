/*
 * Builds the sidebar's links as one computed list from the user, the domain, the route, the design
 * and the sidebar's own switches. Every possible link is written down in display order with a
 * condition; those that hold are kept and get their translated label. Because everything is read
 * inside the computed, a sign-in, a change of route or a new count of unseen tasks updates the
 * list by itself.
 */
import { PRICING_PATH } from '~/composables/account/usePaywall'
import { useProducts } from '~/composables/assistants/useProducts'
import { useShell } from '~/composables/look/useShell'
import { useDomainConfig } from '~/composables/service/useDomainConfig'
import { useUserState } from '~/composables/service/useUserState'
import { useSchedulesStore } from '~/stores/schedules'
import { useSidebarStore } from '~/stores/sidebar'

export interface SidebarLink {
  /**
   * Also picks the label's translation, under sidebar.links, so a new key needs a text there.
   */
  key: string
  label: string
  icon: string
  /** The colour of its sign. */
  ink: string
  to: string
  target?: '_blank'
  count?: number
}

/** The ways from the sidebar to other pages, in either design. */
export function useSidebarLinks() {
  const user = useUserState()
  const domain = useDomainConfig()
  const sidebar = useSidebarStore()
  const schedules = useSchedulesStore()
  const { currentRoute } = useRouter()
  const { shell } = useShell()
  const { chatPath } = useProducts()
  const { t } = useI18n()

  return computed<SidebarLink[]>(() => {
    // The rest of the user's fields stay together as may, from which the switches for apps,
    // gallery and pricing are read.
    const { id, view_mode: isVisitor, is_guest: isGuest, package: plan, organization, ...may } = user.value
    const isNext = shell.value === 'next'
    // Converted to text because a route may have no name or a symbol for one; neither starts with
    // personas.
    const isAmongPersonas = String(currentRoute.value.name).startsWith('personas')
    const isOutside = isVisitor || isGuest
    // An id of 0 is no signed-in user, even when neither the visitor nor the guest mark is set.
    const isSignedIn = !isOutside && id !== 0
    // Visitors and guests see the articles wherever the domain has them; signed-in users also need
    // a chat path.
    const hasArticles = domain.value?.articles.enabled && (isOutside || chatPath.value !== null)

    const links = [
      { key: 'tasks', icon: 'i-lucide-calendar-clock', ink: 'oklch(0.55 0.16 30)', to: '/tasks', count: schedules.unseen, isShown: !isAmongPersonas && isSignedIn },
      { key: 'works', icon: 'i-lucide-shapes', ink: 'oklch(0.55 0.14 245)', to: '/works', isShown: isNext && !isAmongPersonas && isSignedIn && may.apps_enabled },
      { key: 'gallery', icon: 'i-lucide-images', ink: 'oklch(0.55 0.15 330)', to: '/gallery', isShown: !isAmongPersonas && may.gallery_enabled },
      { key: isNext ? 'showcase' : 'assistants', icon: 'i-lucide-layout-grid', ink: 'oklch(0.52 0.14 270)', to: '/assistants', isShown: sidebar.catalogActive },
      { key: 'articles', icon: 'i-lucide-book-open', ink: 'oklch(0.52 0.12 165)', to: '/how', isShown: !isAmongPersonas && hasArticles },
      { key: 'pricing', icon: 'i-lucide-gem', ink: 'oklch(0.58 0.15 70)', to: PRICING_PATH, isShown: isOutside && may.pricing_page && !plan && !organization },
      { key: 'download', icon: 'i-lucide-download', ink: 'oklch(0.52 0.12 230)', to: '/download', isShown: sidebar.appDownloadActive },
      { key: 'support', icon: 'i-lucide-external-link', ink: 'oklch(0.5 0.05 260)', to: sidebar.supportUrl, target: '_blank' as const, isShown: sidebar.supportActive },
    ]
    // The conditions may be undefined as well as false; both leave the link out. The condition
    // itself is taken off, so that it doesn't reach the links' users.
    return links.filter(({ isShown }) => isShown).map(({ isShown: _isShown, ...link }) => ({ ...link, label: t(`sidebar.links.${link.key}`) }))
  })
}
