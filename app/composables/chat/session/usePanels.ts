/*
 * Decides which panel is visible beside a chat, from the state of the preview, the computer, the
 * steps and the plan. An open document preview comes first and hides the other panels without
 * closing them. The computer and the steps close each other, and the plan fills the place only
 * when none of these is open. An embedded chat passes no id to jobs and computer, and has no plan.
 */
import { useMediaQuery } from '@vueuse/core'
import type { SessionScene } from '~/composables/chat/session/scene'
import type { useSending } from '~/composables/chat/session/useSending'
import { useStepsPanel } from '~/composables/feed/useStepsPanel'
import { useChatComputer } from '~/composables/panel/useChatComputer'
import { useChatJobs } from '~/composables/panel/useChatJobs'
import { useDocumentPreview } from '~/composables/panel/useDocumentPreview'
import { latestPlan } from '~/utils/chat/plan'
import type { ToolCallPart } from '~/utils/chat/records'
import { countJobCalls, toolActivity } from '~/utils/chat/session'
import { findLiveAppUrl, liveAppDocument } from '~/utils/files/preview-document'

/** What stands beside a chat: its plan, steps, documents, jobs and computer. Only one of them at a time. */
export function usePanels({ chat, isEmbedded, messages, sessionState }: SessionScene, { streaming }: ReturnType<typeof useSending>) {
  const documentPreview = useDocumentPreview()
  const stepsPanel = useStepsPanel()
  const isWide = useMediaQuery('(min-width: 768px)')
  const isCloud = () => chat.workspace_mode === 'cloud'
  const ownChat = () => (isEmbedded ? null : chat.id)

  const chatJobs = useChatJobs(
    () => (sessionState.input.options.device_id || isCloud() ? ownChat() : null),
    () => streaming.value,
    () => countJobCalls(messages.value),
  )
  const chatComputer = useChatComputer(ownChat, isCloud, () => streaming.value, () => toolActivity(messages.value.at(-1)))
  // The computer stays open behind a document preview, so it is visible again as soon as the
  // preview closes.
  const computerPanelShown = computed(() => chatComputer.open.value && !documentPreview.current.value)
  const stepsPanelShown = computed(() => stepsPanel.chain.value !== null && !documentPreview.current.value)
  watch(chatComputer.open, (isOpen) => { if (isOpen) stepsPanel.close() })
  // Null is left out here: closing the steps must not close a computer that has just been opened,
  // which is what the watcher above does.
  watch(stepsPanel.chain, (chain) => { if (chain !== null) chatComputer.open.value = false })
  onScopeDispose(stepsPanel.close)

  const plan = computed(() => (isEmbedded ? null : latestPlan(messages.value)))
  // Holds the key of one hidden plan, not a general switch, so a plan with a different key is
  // shown again.
  const hiddenPlanKey = ref<string | null>(null)
  const planPanelShown = computed(() => plan.value !== null && plan.value.key !== hiddenPlanKey.value
    && !documentPreview.current.value && !chatComputer.open.value && stepsPanel.chain.value === null)
  /** Room at the list's end for the chip that opens the plan. */
  const planChipSpace = computed(() => (!plan.value ? '' : planPanelShown.value ? 'pb-14 xl:pb-0' : 'pb-14'))

  // An app that the assistant has just started shows by itself.
  const sharedApp = computed(() => {
    // The search runs from the end and skips calls that failed or gave no live address, so an
    // earlier app stays the current one after a failed attempt.
    const call = messages.value.flatMap(({ content }) => content).findLast((part): part is ToolCallPart => part.type === 'tool_call' && part.tool_call.name === 'share_port' && !part.tool_call.error_text && findLiveAppUrl(part.tool_call.output_text) !== null)
    return call && { url: findLiveAppUrl(call.tool_call.output_text)!, port: Number(call.tool_call.input?.port) || undefined }
  })
  // The object above is new after each change of the messages; this string changes only with the
  // address or port. Port 3000 gives an ending of "#3000", a missing port just "#".
  const lastSharedApp = computed(() => sharedApp.value && `${sharedApp.value.url}#${sharedApp.value.port ?? ''}`)
  // The watcher does not run at once, so an app already in the loaded history does not open the
  // preview.
  watch(lastSharedApp, (app) => {
    if (app && streaming.value && !isEmbedded && isWide.value) documentPreview.show(liveAppDocument(sharedApp.value!.url, sharedApp.value!.port))
  })

  return {
    documentPreview, stepsPanel, chatJobs, chatComputer, computerPanelShown, stepsPanelShown,
    plan, hiddenPlanKey, planPanelShown, planChipSpace, lastSharedApp,
  }
}
