/*
 * Shows and controls the background jobs of a chat, which live on its computer and not here.
 * Routes read the job list from the device's connection and pass requests for output or a stop on
 * to it. When a job ends, the device sends an event, and the assistant speaks up in the job's
 * chat.
 */
import type { JobEventMessage } from '../../../code-protocol/messages.ts'
import type { ChatJobInfo, JobOutputResult } from '../../../code-protocol/tools.ts'
import { type Area, found, refuse } from '../area.ts'
import type { DeviceConnection } from '../device.ts'
import type { Service } from '../service.ts'
import { type Chat, chatOf, chats } from './chats.ts'
import { speakUp } from './conversation.ts'
import { bridge, connectionOf } from './devices.ts'

/** Background jobs that the assistant started on the chat's computer. */
export default {
  start: (service) => {
    // `onConnect` holds one function, so setting it elsewhere replaces this one and ended jobs are
    // no longer reported. It must be set before a device connects.
    bridge(service).onConnect = (connection) => connection.on('job.event', (event) => reportEnd(service, event))
  },
  chat: {
    'GET /chats/:id/jobs': ({ service, params }) => {
      const chat = chatOf(service, params.id)
      const connection = connectionOf(service, chat.device_id)
      // A computer of the chat's own in the cloud is always within reach.
      return { jobs: jobsOf(connection, chat).map(asSent), online: !chat.device_id || Boolean(connection) }
    },
    'GET /chats/:id/jobs/:job/output': async ({ service, params, query }) => {
      const { chat, connection } = jobPlace(service, params.id, params.job)
      // A missing or unreadable `since` becomes 0.
      const answered = await connection.call({ tool: 'job_output', params: { jobId: params.job, since: Number(query.get('since')) || 0 }, context: contextOf(chat) })
      if (!answered.ok) return refuse(409, answered.error.message)
      const { output, job } = answered.result as JobOutputResult
      return { output, job: asSent(job) }
    },
    'POST /chats/:id/jobs/:job/stop': async ({ service, params }) => {
      const { chat, connection } = jobPlace(service, params.id, params.job)
      const answered = await connection.call({ tool: 'job_stop', params: { jobId: params.job, by: 'user' }, context: contextOf(chat) })
      return answered.ok ? { status: 'stopped' } : refuse(409, answered.error.message)
    },
  },
} satisfies Area

/** A job that ended speaks up in its chat by itself. */
function reportEnd(service: Service, { chatId, job, tail }: JobEventMessage) {
  const chat = chats(service).find(({ id }) => id === chatId)
  // The event may name a chat that isn't in the list, and then it is dropped.
  if (!chat) return
  // A job that didn't exit by itself is described by its kill reason, and without one it counts as
  // stopped by the user.
  const outcome = job.state === 'exited' ? `exited with code ${job.exitCode}` : `${REASONS[job.killReason ?? 'stopped']}`
  // An empty tail stays an empty string, so the heading for the output is left out too.
  const output = tail.trim() && `\nLast output:\n${tail.trim()}`
  const event = `<chat_event>\nBackground job \`${job.id}\` (\`${job.command}\`${job.cwd && ` in ${job.cwd}`}) ${outcome}.${output}\n\nDecide what to do next.\n</chat_event>`
  // Only exit code 0 gets the cheerful reply.
  speakUp(service, chat, event, (reply) => reply.say(job.exitCode === 0 ? 'Фоновая команда закончилась, всё прошло хорошо.' : 'Фоновая команда закончилась. Если нужно, разберусь, что пошло не так.'))
}

const REASONS = {
  stopped: 'stopped by the user', idle: 'stopped after a long time without activity', workspace_removed: 'stopped: the folder was disconnected',
  shutdown: 'stopped: the client on the machine stopped', lifetime: 'stopped: it reached the time limit',
}

/**
 * Checks the chat, then the connection, then the job. The job is sought among those of this chat,
 * so one chat can't read or stop another's.
 */
function jobPlace(service: Service, chatId: string | undefined, jobId: string | undefined) {
  const chat = chatOf(service, chatId)
  const connection = connectionOf(service, chat.device_id) ?? refuse(409, 'Устройство не на связи')
  found(jobsOf(connection, chat).find(({ id }) => id === jobId), 'Такой задачи нет')
  return { chat, connection }
}

/**
 * The connection holds the jobs of all chats on the computer. Without a connection the list is
 * empty.
 */
function jobsOf(connection: DeviceConnection | undefined, chat: Chat): ChatJobInfo[] {
  return connection?.jobs.filter(({ chatId }) => chatId === chat.id) ?? []
}

function asSent(job: Omit<ChatJobInfo, 'chatId'>) {
  // An empty `cwd` is shown as `.`.
  return { ...job, cwd: job.cwd || '.', ports: [] }
}

function contextOf(chat: Chat) {
  return { chatId: chat.id, workspaceId: chat.workspace_id ?? undefined, policy: 'full' as const }
}
