import { until } from '@vueuse/core'
import { returnToBox } from '~/composables/composer/useBoxContent'
import type { MessagePart } from '~/utils/chat/records'
import type { BoxContent } from '~/utils/composer/box'
import type { ComposerPayload } from '~/utils/composer/payload'

/** What loads after the first screen. */
interface Uploader { contentOf: (payload: ComposerPayload) => Promise<MessagePart[] | null> }

const LOADING_TAKES = 20_000

/** Turns what the message box hands over into the parts of a message. What fails or is called off goes back into the box. */
export function useMessageParts(uploader: Readonly<Ref<Uploader | null>>) {
  const callOff = shallowRef<() => void>()
  const isPreparing = computed(() => callOff.value !== undefined)

  async function prepare(payload: ComposerPayload, content: BoxContent): Promise<MessagePart[] | null> {
    if (!payload.files.length && !payload.voice) return [{ type: 'text', text: payload.text }]
    const path = location.pathname
    const calledOff = new Promise<null>((resolve) => { callOff.value = () => resolve(null) })
    const parts = await Promise.race([upload(payload).catch(() => null), calledOff])
    callOff.value = undefined
    if (!parts) returnToBox(path, content)
    return parts
  }

  async function upload(payload: ComposerPayload) {
    const { contentOf } = await until(uploader).toBeTruthy({ timeout: LOADING_TAKES, throwOnTimeout: true })
    return contentOf(payload)
  }

  return { prepare, isPreparing, callOff: () => callOff.value?.() }
}
