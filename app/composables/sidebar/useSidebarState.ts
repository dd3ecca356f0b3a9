import { useShell } from '~/composables/look/useShell'

/** The next design lays its sidebar out itself and puts here what others may know and do. */
export const nextSidebarControl = reactive({ narrow: false, pinned: false, toggle: () => {} })

/** Whether the chat sidebar shows: pinned beside the content in a wide window, a drawer over it in a narrow one. */
export function useSidebarState() {
  const { shell } = useShell()
  const cookie = useCookie<boolean>('sidebarPinned', { default: () => true, sameSite: 'none', secure: true })
  const pinned = useState('sidebarPinned', () => cookie.value !== false)
  const drawerOpen = useState('sidebarDrawerOpen', () => false)
  const narrow = useState('sidebarNarrow', () => false)
  /** Only a change that the user asked for moves; first paint and window sizes don't. */
  const animate = useState('sidebarAnimate', () => false)

  function toggle() {
    animate.value = true
    if (narrow.value) drawerOpen.value = !drawerOpen.value
    else cookie.value = pinned.value = !pinned.value
  }

  function close() {
    if (!narrow.value || !drawerOpen.value) return
    animate.value = true
    drawerOpen.value = false
  }

  function settle() {
    animate.value = false
  }

  return {
    shown: computed(() => (narrow.value ? drawerOpen.value : pinned.value)),
    pinned, drawerOpen, narrow, animate, toggle, close, settle,
    toggleNeeded: computed(() => shell.value !== 'next'),
    toggleHere: () => (shell.value === 'next' ? nextSidebarControl.toggle() : toggle()),
  }
}
