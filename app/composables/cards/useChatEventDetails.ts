/*
 * Parses one chat text in two ways, as events and as project instructions, and keeps the open
 * detail of each apart. The parsed lists follow the text, while what is open is remembered by key,
 * so `openedFile` becomes null when its path is no longer among the instructions.
 */
import { useCopied } from '~/composables/markdown/useCopied'
import { parseChatEvent } from '~/utils/chat/chat-event'
import { parseProjectInstructions } from '~/utils/feed/project-instructions'

/** What the service has written into a chat besides the user's words, and which of its details are open. */
export function useChatEventDetails(text: () => string) {
  const { t } = useI18n()
  const { copied, copyText: copy } = useCopied()
  const items = computed(() => parseChatEvent(text(), t))
  const instructions = computed(() => parseProjectInstructions(text()))
  const { opened: openedJob, toggle: toggleJob } = oneOpen<number>()
  const { opened, toggle } = oneOpen<string>()

  return {
    items, openedJob, toggleJob, instructions, opened, toggle, copy, copied,
    openedFile: computed(() => instructions.value.find(({ path }) => path === opened.value) ?? null),
    anyTruncated: computed(() => instructions.value.some(({ truncated }) => truncated)),
    unresolved: computed(() => instructions.value.flatMap(({ unresolved }) => unresolved)),
  }
}

function oneOpen<Key>() {
  const opened = shallowRef<Key | null>(null)
  // Opening one key closes another: with 3 open, toggling 5 leaves only 5, and toggling 5 again
  // leaves null.
  return { opened, toggle: (key: Key) => { opened.value = opened.value === key ? null : key } }
}
