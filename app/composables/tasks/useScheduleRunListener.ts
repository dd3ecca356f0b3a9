import { listenAsUser } from '~/composables/shell/listenAsUser'

/** A task has run, or was paused before it could. */
export interface ScheduleRunEvent {
  schedule: number | string
  chat: string | null
  title: string
  status: string
  /** The user doesn't want to be told of this task. */
  silent: boolean
  /** Why the task was paused. */
  paused?: string | null
  error?: string | null
}

export function useScheduleRunListener() {
  const ends: (() => void)[] = []
  const onRun = (handler: (run: ScheduleRunEvent) => void) => { ends.push(listenAsUser({ '.schedule.run': handler })) }
  const leave = () => { for (const end of ends.splice(0)) end() }
  onScopeDispose(leave)
  return { onRun, leave }
}
