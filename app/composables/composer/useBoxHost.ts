import { libraryPickerState } from '~/composables/composer/libraryPickerState'
import { returnToBox } from '~/composables/composer/useBoxContent'
import { useComposerContent } from '~/composables/composer/useComposerContent'
import type { MessagePart } from '~/utils/chat/records'
import type { BoxContent } from '~/utils/composer/box'
import type { ChatSessionOptions } from '~/utils/composer/input'
import type { ComposerPayload } from '~/utils/composer/payload'
import { type StoredFile, storedFilePlaceholder } from '~/utils/files/remote-file'

interface Box { toggleStored: (file: File) => void }

/** What a screen does for its message box: it uploads what is sent along, and lets the file library put files in. */
export function useBoxHost(options: () => ChatSessionOptions, box: () => Box | null) {
  const { contentOf, mimes } = useComposerContent(options)

  const toggle = (file: StoredFile) => box()?.toggleStored(storedFilePlaceholder(file))
  const before = { toggle: libraryPickerState.toggle, mimes: libraryPickerState.mimes }
  libraryPickerState.toggle = toggle
  watchEffect(() => { libraryPickerState.mimes = mimes.value })
  // The next screen's box may be there already.
  onScopeDispose(() => { if (libraryPickerState.toggle === toggle) Object.assign(libraryPickerState, before) })

  /** While a message is being prepared. */
  const callOff = shallowRef<() => void>()
  const isPreparing = computed(() => callOff.value !== undefined)

  /** The parts of a message, or null: what failed or was called off is back in its box. */
  async function prepare(payload: ComposerPayload, content: BoxContent): Promise<MessagePart[] | null> {
    const path = location.pathname
    const calledOff = new Promise<null>((resolve) => { callOff.value = () => resolve(null) })
    const parts = await Promise.race([contentOf(payload), calledOff])
    callOff.value = undefined
    if (!parts) returnToBox(path, content)
    return parts
  }

  return { prepare, isPreparing, callOff: () => callOff.value?.() }
}
