/*
 * Reads the query once, then works through it: an ended session first, then notifications,
 * sign-in, device linking and API keys. Each step compares the query with the user's state and
 * either opens a section of the settings through the app store or asks for sign-in. Visitors who
 * are sent to sign in may get a return address, so that the link can be followed again afterwards.
 * The steps are awaited in turn because several of them replace the address.
 */
import { useDeviceLinkCode } from '~/composables/devices/useDeviceLinkCode'
import { useUserState } from '~/composables/service/useUserState'
import { useNotificationsUnsubscribed } from '~/composables/settings/useNotificationsUnsubscribed'
import { useSessionEnded } from '~/composables/shell/useSessionEnded'
import { useAppStore } from '~/stores/app'
import { isOwnPath } from '~/utils/kit/addresses'

const SESSION_TOAST = 10_000

/** Opens what a link asks for besides its page: the sign-in dialog, a section of the settings. Asked for once, it leaves the address. */
export async function followAddress(): Promise<void> {
  const { t, te } = useNuxtApp().$i18n
  const toast = useToast()
  const route = useRoute()
  const router = useRouter()
  const user = useUserState()
  const app = useAppStore()
  const sessionEnded = useSessionEnded()
  const deviceLinkCode = useDeviceLinkCode()
  const isUnsubscribedByLink = useNotificationsUnsubscribed()

  // Other keys and the hash survive: `?settings=notifications&unsubscribed=1&x=2#a` becomes
  // `?x=2#a`. Replacing keeps the old address out of the browser's history.
  function without(...keys: string[]) {
    const query = Object.fromEntries(Object.entries(route.query).filter(([key]) => !keys.includes(key)))
    return router.replace({ query, hash: route.hash })
  }

  function signIn(reason: string, returnTo?: string) {
    // The reason comes from the address and can be anything; without a text of its own the dialog
    // is asked for with none.
    const key = `sidebar.shell.authReasons.${reason}`
    app.requestAuth(te(key) ? t(key) : undefined, returnTo)
  }

  async function openNotifications() {
    // Read before `without` takes the key out of the route.
    const isUnsubscribed = route.query.unsubscribed === '1'
    const isSignedIn = !user.value.view_mode && !user.value.is_guest
    await without('settings', 'unsubscribed')
    if (isSignedIn) {
      // Set before the settings open, so the section finds it there; a plain link sets it back to
      // false.
      isUnsubscribedByLink.value = isUnsubscribed
      app.openSettings('notifications')
    } else if (isUnsubscribed) toast.add({ title: t('sidebar.shell.unsubscribedTitle'), description: t('sidebar.shell.unsubscribedText') })
  }

  async function askToSignIn(reason: string) {
    // Only a path that `isOwnPath` accepts is followed; otherwise the user stays on this page.
    const returnTo = isOwnPath(route.query.return) ? route.query.return : undefined
    if (user.value.view_mode || user.value.is_guest) return signIn(reason, returnTo)
    await (returnTo ? router.replace(returnTo) : without('auth', 'return'))
  }

  async function linkDevice(code: string) {
    // The full path still holds `link_code`, so linking can go on after the sign-in.
    if (user.value.view_mode) return app.requestAuth(t('sidebar.shell.authReasons.device', { code }), route.fullPath)
    await without('settings', 'link_code')
    deviceLinkCode.value = code
    app.openSettings('devices')
  }

  async function openApiKeys() {
    if (user.value.view_mode) return signIn('apiKey', route.fullPath)
    await without('settings')
    app.openSettings('api-keys')
  }

  function tellSessionEnded() {
    // Cleared first, so the end of a session is told once. With `auth` in the address the sign-in
    // step follows anyway, and no toast is needed.
    sessionEnded.value = false
    if (route.query.auth) return
    const text = t('sidebar.authInvite.returningText')
    toast.add({
      title: t('sidebar.shell.sessionEndedTitle'), description: text, duration: SESSION_TOAST,
      actions: [{ label: t('sidebar.authInvite.signIn'), onClick: () => app.requestAuth(text, route.fullPath) }],
    })
  }

  // These values outlast the replacements below: with `?settings=notifications&auth=x` the first
  // step removes `settings`, and `auth` is still handled. A repeated key gives an array and a bare
  // one null, hence the checks for strings.
  const { settings, auth, link_code: code } = route.query
  if (sessionEnded.value) tellSessionEnded()
  if (settings === 'notifications') await openNotifications()
  if (typeof auth === 'string' && auth) await askToSignIn(auth)
  if (settings === 'devices' && typeof code === 'string' && code) await linkDevice(code)
  if (settings === 'api-keys') await openApiKeys()
}
