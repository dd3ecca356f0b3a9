/*
 * Keeps a user's scheduled tasks in one list per service and answers the requests that read,
 * change and run them. A task enters the list through the seed or through `proposeSchedule`, then
 * changes status as the user confirms, declines, pauses or resumes it. Handlers find the stored
 * object with `scheduleOf`, change it in place, and those that return a task pass it through
 * `asSent`, which builds the client's view. Running a task hands over to `perform`, which goes on
 * after the request is answered and reports the end with a push.
 */
import { randomUUID } from 'node:crypto'
import { answer, type Area, found, kept, refuse } from '../area.ts'
import type { Service } from '../service.ts'
import { bridge, devices } from './devices.ts'

interface ScheduleRun {
  id: string
  status: 'pending' | 'running' | 'succeeded' | 'failed' | 'skipped'
  scheduled_for: string
  started_at: string | null
  finished_at: string | null
  chat: string | null
  error: string | null
  result: string | null
}

/**
 * The stored shape. Clients get the copy from `asSent`, which adds `last_run` and extends
 * `folder`, so neither addition belongs here.
 */
interface Schedule {
  id: string
  title: string
  prompt: string
  /**
   * Plain wording for people. Nothing here parses it: `next_run_at` is set one day ahead whatever
   * this text says.
   */
  schedule: string
  timezone: string
  status: 'active' | 'paused' | 'auto_paused' | 'finished' | 'proposed' | 'declined'
  pause_reason: string | null
  /**
   * Null while no run is planned; the pause and decline handlers clear it, and resume sets it
   * again.
   */
  next_run_at: string | null
  unseen_runs: number
  source_chat: string | null
  agent: string | null
  has_connectors: boolean
  allow_all_tools: boolean
  silent: boolean
  folder: { device_id: string; workspace_id: string; workspace_name: string; policy: string } | null
  folder_options: { available: boolean; mode: 'code' | 'documents'; max?: string }
  /**
   * Newest first, since `perform` puts each new run at the front; `asSent` relies on this when it
   * takes `runs[0]` as the last run.
   */
  runs: ScheduleRun[]
}

const ACTIVE_LIMIT = 10
/**
 * Milliseconds that a run stays 'running' when the service keeps a pace; otherwise the wait is 0.
 */
const RUN_TIME = 1500

export const schedules = kept((service): Schedule[] => [
  makeSchedule(service, {
    title: 'Новости космоса', schedule: 'каждый понедельник в 10:00', status: 'active', unseen_runs: 1,
    prompt: 'Собери пять главных новостей космонавтики за неделю и объясни каждую одним абзацем.',
    runs: [{
      id: randomUUID(), status: 'succeeded', scheduled_for: daysFromNow(service, -2), started_at: daysFromNow(service, -2), finished_at: daysFromNow(service, -2), chat: null, error: null,
      result: '### Главное за неделю\n\n1. Телескоп прислал снимок далёкой спиральной галактики.\n2. Многоразовая ступень успешно села в двадцатый раз.',
    }],
  }),
  makeSchedule(service, { title: 'Полить цветы', schedule: 'каждую среду и субботу в 9:30', status: 'paused', prompt: 'Напомни полить цветы на кухне и в спальне.', next_run_at: null }),
])

/** The task that the assistant proposes in a chat. */
export function proposeSchedule(service: Service, chatId: string, wish: string): Schedule {
  // No status is given, so the default 'proposed' holds and `GET /schedules` leaves the task out
  // until the user confirms it.
  const schedule = makeSchedule(service, {
    title: 'Напоминание', schedule: 'каждый день в 8:00', source_chat: chatId, has_connectors: true,
    prompt: `Просьба из чата: «${wish}». Напиши коротко и дружелюбно.`,
  })
  // Must be stored before the id is handed out, because confirm and decline look the task up by
  // that id.
  schedules(service).push(schedule)
  return schedule
}

export default {
  user: {
    'GET /schedules': ({ service }) => ({ data: schedules(service).filter(({ status }) => status !== 'proposed' && status !== 'declined').map((one) => asSent(service, one)) }),
    'GET /schedules/unseen': ({ service }) => ({ count: schedules(service).reduce((sum, { unseen_runs: unseen }) => sum + unseen, 0) }),
    'GET /schedules/:id': ({ service, params }) => ({ data: asSent(service, scheduleOf(service, params.id)) }),
    'DELETE /schedules/:id': ({ service, params }) => {
      // Relies on `scheduleOf` not returning for an unknown id: `indexOf` would then give -1, and
      // `splice(-1, 1)` removes the last task.
      schedules(service).splice(schedules(service).indexOf(scheduleOf(service, params.id)), 1)
    },
    'POST /schedules/:id/seen': ({ service, params }) => { scheduleOf(service, params.id).unseen_runs = 0 },
    'POST /schedules/:id/confirm': ({ service, params, body }) => {
      // Counted before anything changes, so a refused confirmation leaves the task as it was. With
      // 9 active tasks the tenth passes; with 10 the next is refused.
      const active = schedules(service).filter(({ status }) => status === 'active').length
      if (active >= ACTIVE_LIMIT) refuse(422, 'Limit of active schedules is reached')
      const { allow_all_tools: allowAll, silent } = body<{ allow_all_tools: boolean; silent: boolean }>()
      // `Object.assign` returns its target, so this changes the stored task and sends it in one
      // go.
      return { data: asSent(service, Object.assign(scheduleOf(service, params.id), { status: 'active', allow_all_tools: allowAll, silent })) }
    },
    'POST /schedules/:id/decline': ({ service, params }) => ({ data: asSent(service, Object.assign(scheduleOf(service, params.id), { status: 'declined', next_run_at: null })) }),
    'POST /schedules/:id/pause': ({ service, params }) => { Object.assign(scheduleOf(service, params.id), { status: 'paused', next_run_at: null }) },
    'POST /schedules/:id/resume': ({ service, params }) => { Object.assign(scheduleOf(service, params.id), { status: 'active', pause_reason: null, next_run_at: daysFromNow(service, 1) }) },
    'POST /schedules/:id/run': ({ service, params }) => {
      const schedule = scheduleOf(service, params.id)
      // One run at a time for each task. Finished runs in the list don't block a new one.
      if (schedule.runs.some(({ status }) => status === 'running')) return answer(409, { message: 'Запуск уже идёт' })
      // Not awaited, so the request is answered while the run goes on. `perform` adds the running
      // entry before its first `await`, so a second request already meets the check above.
      void perform(service, schedule)
    },
    'PUT /schedules/:id/silent': ({ service, params, body }) => { Object.assign(scheduleOf(service, params.id), body<{ silent: boolean }>()) },
    'PUT /schedules/:id/tools': ({ service, params, body }) => { Object.assign(scheduleOf(service, params.id), body<{ allow_all_tools: boolean }>()) },
    'PUT /schedules/:id/folder': ({ service, params, body }) => {
      const folder = body<NonNullable<Schedule['folder']>>()
      // A body with an empty `device_id` is how the client detaches the folder.
      scheduleOf(service, params.id).folder = folder.device_id ? folder : null
    },
  },
} satisfies Area

/**
 * Plays one run from start to finish. The same `run` object sits in `schedule.runs` all along, so
 * filling it in at the end updates what clients read.
 */
async function perform(service: Service, schedule: Schedule): Promise<void> {
  const now = service.now().toISOString()
  const run: ScheduleRun = { id: randomUUID(), status: 'running', scheduled_for: now, started_at: now, finished_at: null, chat: null, error: null, result: null }
  schedule.runs.unshift(run)
  // Even a wait of 0 ends in a later timer turn, so the run can be seen as 'running' first.
  await new Promise((resolve) => { setTimeout(resolve, service.pace ? RUN_TIME : 0) })
  Object.assign(run, { status: 'succeeded', finished_at: service.now().toISOString(), result: 'Готово. Всё важное собрано, срочных дел нет.' })
  // `silent` is read after the wait, so a switch made during the run still counts. A silent run
  // leaves the counter alone but is pushed all the same, with the flag.
  if (!schedule.silent) schedule.unseen_runs += 1
  service.push('user.1', 'schedule.run', { schedule: schedule.id, chat: null, title: schedule.title, status: 'succeeded', silent: schedule.silent })
}

/**
 * Fills in whatever `given` lacks. `given` is spread last, so an explicit null wins over a
 * default: the paused seed task passes `next_run_at: null` and doesn't get tomorrow's time.
 */
function makeSchedule(service: Service, given: Partial<Schedule>): Schedule {
  return {
    id: randomUUID(), title: '', prompt: '', schedule: '', timezone: 'Europe/Moscow', status: 'proposed', pause_reason: null, next_run_at: daysFromNow(service, 1),
    unseen_runs: 0, source_chat: null, agent: null, has_connectors: false, allow_all_tools: false, silent: false, folder: null,
    folder_options: { available: true, mode: 'code' }, runs: [], ...given,
  }
}

/**
 * Builds a copy for the client and leaves the stored task untouched. Without a folder, `folder`
 * stays null; with a folder whose device is no longer listed, the name is empty and `online` is
 * false.
 */
function asSent(service: Service, schedule: Schedule) {
  // Device ids are turned into strings because the folder keeps its `device_id` as one.
  const device = devices(service).find(({ id }) => String(id) === schedule.folder?.device_id)
  const folder = schedule.folder && { ...schedule.folder, device_name: device?.name ?? '', online: Boolean(device && bridge(service).connections.get(device.id)?.isOpen) }
  return { ...schedule, folder, last_run: schedule.runs[0] ?? null }
}

function scheduleOf(service: Service, id: string | undefined): Schedule {
  return found(schedules(service).find((schedule) => schedule.id === id), 'Такой задачи нет')
}

function daysFromNow(service: Service, days: number): string {
  // Negative days give the past: -2 takes 172,800,000 ms off the service's clock. The result is in
  // UTC, whatever the task's `timezone`.
  return new Date(service.now().getTime() + days * 86_400_000).toISOString()
}
