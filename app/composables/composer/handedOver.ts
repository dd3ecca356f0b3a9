/** Files that were opened with the app, for the next message box. */
export const useOpenedFiles = () => useState<File[] | null>('openedFiles', () => null)

/** Files that were dropped anywhere on the window, for the open screen. */
export const useDroppedFiles = () => useState<File[]>('droppedFiles', () => [])

/** How many open screens take dropped files. */
export const useDropReceivers = () => useState('dropReceivers', () => 0)

/** A question from the quick-ask window, for the next message box. */
export const useQuickAsk = () => useState<string | null>('quickAsk', () => null)

/** For a screen that takes dropped files, while it shows. */
export function registerDropReceiver(): void {
  const receivers = useDropReceivers()
  onMounted(() => { receivers.value++ })
  onUnmounted(() => { receivers.value-- })
}
