/*
 * Holds the background jobs of one chat and keeps their list current by asking the service. Each
 * refresh replaces the raw list, and what the caller sees is computed from that list and a stored
 * clock, so ended jobs can drop out without a request. Polling lasts while a job runs or the
 * computer is offline. Answers are checked against the current chat before they are stored, since
 * a change of chat empties everything and begins again.
 */
import { useChatRequests } from '~/composables/service/chatServiceRequests'

/** A command that runs on in the background, as the chat service tells it. */
export interface ChatJob {
  id: string
  command: string
  /** `.` is the folder itself. */
  cwd: string
  /** `unknown`: its computer is not connected. */
  state: 'running' | 'unknown' | 'killed' | 'exited'
  exitCode: number | null
  killReason?: 'stopped' | 'idle' | 'workspace_removed' | 'shutdown' | 'lifetime' | null
  startedAt: string
  endedAt?: string | null
  outputBytes: number
  ports?: { port: number; url: string }[]
}

const TAIL_BYTES = 8192
const POLL = 10_000
const STOP_STEP = 500
const STOP_PATIENCE = 10_000
const ENDED_STAYS = 60_000

/** The background jobs of a chat. `jobCalls` grows whenever the assistant starts or stops one. */
export function useChatJobs(chatId: () => string | null | undefined, streaming: () => boolean, jobCalls: () => number) {
  const { ask } = useChatRequests()
  const all = ref<ChatJob[]>([])
  const offline = ref(false)
  const tails = ref<Record<string, string>>({})
  const stopping = ref<Record<string, boolean>>({})
  const now = ref(Date.now())
  // Depends on the `now` ref, not on Date.now(), because a computed value would not notice time
  // passing; moving `now` is what removes a job.
  const jobs = computed(() => all.value.filter((job) => isLive(job) || endOf(job) > now.value - ENDED_STAYS))
  const running = computed(() => jobs.value.filter(({ state }) => state === 'running'))

  async function refresh(): Promise<void> {
    const chat = chatId()
    if (!chat) return
    // A failed request is treated as an empty answer: the list empties and `offline` becomes
    // false, which also stops the poll.
    const answer = await ask<{ jobs?: ChatJob[]; online?: boolean }>(chat, 'jobs').catch((): { jobs?: ChatJob[]; online?: boolean } => ({}))
    if (chat !== chatId()) return
    now.value = Date.now()
    all.value = [...answer.jobs ?? []].reverse()
    offline.value = answer.online === false
  }

  async function loadTail({ id, outputBytes }: ChatJob): Promise<void> {
    const chat = chatId()!
    // Asks for about the last 8192 bytes: 10,000 bytes of output start at 1808, and a shorter
    // output starts at 0.
    const since = Math.max(0, outputBytes - TAIL_BYTES)
    const answer = await ask<{ output: string; job: ChatJob }>(chat, `jobs/${id}/output?since=${since}`).catch(() => null)
    if (chat !== chatId()) return
    tails.value[id] = answer?.output ?? ''
    // The answer carries the job's newer state, so the list is updated without a refresh.
    if (answer) all.value = all.value.map((job) => job.id === id ? answer.job : job)
  }

  async function stop({ id }: ChatJob): Promise<void> {
    // Guards against a second click while the first stop is still waiting.
    if (stopping.value[id]) return
    stopping.value[id] = true
    try {
      await ask(chatId()!, `jobs/${id}/stop`, 'POST')
      await refresh()
      const patienceEnds = Date.now() + STOP_PATIENCE
      // The job may run on for a while after the request, so the list is read every half second
      // until it no longer shows it running, for ten seconds at most.
      while (running.value.some((job) => job.id === id) && Date.now() < patienceEnds) {
        await new Promise((resolve) => setTimeout(resolve, STOP_STEP))
        await refresh()
      }
    } catch { /* The list goes on showing it as running. */ }
    // Reached after a failure too, so that the job can be stopped again.
    delete stopping.value[id]
  }

  watch(chatId, () => {
    all.value = []
    offline.value = false
    tails.value = {}
    stopping.value = {}
    void refresh()
  }, { immediate: true })
  watch(streaming, (isStreaming) => { if (!isStreaming) void refresh() })
  // A falling count, as when a chat with fewer calls opens, asks nothing.
  watch(jobCalls, (count, before) => { if (count > before) void refresh() })

  // Asked again while there is something to wait for.
  watch([() => running.value.map(({ id }) => id).join(), offline], ([ids, isOffline], _, onCleanup) => {
    if (!ids && !isOffline) return
    const timer = setInterval(() => { if (document.visibilityState === 'visible') void refresh() }, POLL)
    onCleanup(() => clearInterval(timer))
  })
  // An ended job leaves the list without another request.
  watch([all, now], (_, __, onCleanup) => {
    // The earliest end still ahead; with none, Math.min gives Infinity and no timer is set.
    const next = Math.min(...all.value.filter((job) => !isLive(job)).map((job) => endOf(job) + ENDED_STAYS).filter((end) => end > now.value))
    if (!Number.isFinite(next)) return
    // The extra 50 ms put the clock past the limit. Moving `now` runs this watcher again, which
    // sets the timer for the next job.
    const timer = setTimeout(() => { now.value = Date.now() }, next - Date.now() + 50)
    onCleanup(() => clearTimeout(timer))
  })

  return { jobs, running, offline, tails, stopping, refresh, loadTail, stop }
}

function isLive({ state }: ChatJob): boolean {
  return state === 'running' || state === 'unknown'
}

function endOf({ endedAt }: ChatJob): number {
  // An ended job without an end time counts as long over and is never listed.
  return endedAt ? Date.parse(endedAt) : -Infinity
}
