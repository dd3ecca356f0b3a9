import { useUserEvent } from '~/composables/service/listenAsUser'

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
  const { listen: onRun, leave } = useUserEvent<ScheduleRunEvent>('.schedule.run')
  return { onRun, leave }
}
