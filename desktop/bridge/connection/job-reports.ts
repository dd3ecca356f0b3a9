import type { ClientMessage } from '../../../code-protocol/messages.ts'
import type { JobFinishedEvent, Jobs } from '../device-tools.ts'
import { ulid } from '../util/ids.ts'

const SNAPSHOT_DELAY_MS = 200

/** Tells the service how background jobs end and which there are. An end without a connection is told on the next one. */
export class JobReports {
  private readonly jobs: Jobs
  private readonly send: (message: ClientMessage) => boolean
  private waiting: JobFinishedEvent[] = []
  private timer: NodeJS.Timeout | undefined

  constructor(jobs: Jobs, send: (message: ClientMessage) => boolean) {
    this.jobs = jobs
    this.send = send
  }

  /** Gives back what ends it. */
  follow(): () => void {
    const endings = [this.jobs.onFinished((event) => this.sendEvent(event)), this.jobs.onChange(() => this.sendSnapshotSoon())]
    return () => {
      for (const end of endings) end()
      clearTimeout(this.timer)
      this.timer = undefined
    }
  }

  onConnected(): void {
    const waiting = this.waiting
    this.waiting = []
    for (const event of waiting) this.sendEvent(event)
    this.sendSnapshot()
  }

  private sendEvent(event: JobFinishedEvent): void {
    if (!this.send({ v: 1, type: 'job.event', id: ulid(), ...event })) this.waiting.push(event)
  }

  private sendSnapshot(): void {
    this.send({ v: 1, type: 'jobs.snapshot', id: ulid(), jobs: this.jobs.snapshot() })
  }

  /** Jobs that start and end together share one snapshot. */
  private sendSnapshotSoon(): void {
    this.timer ??= setTimeout(() => {
      this.timer = undefined
      this.sendSnapshot()
    }, SNAPSHOT_DELAY_MS)
  }
}
