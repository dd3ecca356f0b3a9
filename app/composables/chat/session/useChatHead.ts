/*
 * Builds a chat's title from the chat list, its record, its assistant and the app, and writes it
 * with icon and metadata into the page head. A headless chat gets the title alone and leaves the
 * head to the page around it.
 */
import type { SessionScene } from '~/composables/chat/session/scene'
import { useAppStore } from '~/stores/app'
import { absoluteUrl } from '~/utils/kit/addresses'

/** The chat's name, on the window as well unless the chat is only a part of another page. */
export function useChatHead({ chat, chats }: SessionScene, { newChatTo, isHeadless }: { newChatTo?: string; isHeadless: boolean }) {
  const app = useAppStore()
  const { assistant } = chat
  const chatTitle = computed(() => {
    // The list comes first, so a renamed chat shows its new name although the record still has the
    // old one.
    const name = chats.chats.find(({ id }) => id === chat.id)?.name || chat.name
    // The set drops a repeated name: an assistant titled like the app gives "A", not "A — A".
    return [...new Set([name || assistant?.title, app.title].filter(Boolean))].join(' — ')
  })
  if (isHeadless) return { chatTitle }

  useHead({
    title: chatTitle,
    link: () => [{ key: 'icon', rel: 'icon', href: assistant?.avatar_url || app.faviconUrl }],
    meta: [{ name: 'keywords', content: assistant?.hints.map(({ text }) => text.toLowerCase()).join() }],
  })
  useSeoMeta({
    description: () => assistant?.description ?? undefined,
    author: () => app.title,
    ogTitle: () => assistant?.title,
    ogSiteName: () => assistant?.title,
    ogType: 'website',
    ogImage: () => assistant?.avatar_url || app.imageUrl,
    ogUrl: newChatTo === undefined ? undefined : absoluteUrl(newChatTo),
  })
  return { chatTitle }
}
