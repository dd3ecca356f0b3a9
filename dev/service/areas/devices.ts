/*
 * Links computers to the development service and keeps their live socket connections. A device
 * asks for a code, the user confirms or denies it by its short form, and the device polls until it
 * collects its token. With that token it opens the socket and greets. An accepted connection goes
 * into the shared `bridge` state, where the routes here and other areas look it up by device id
 * for each request. Without an open connection a route refuses, or answers as if the computer had
 * nothing to show.
 */
import { randomInt, randomUUID } from 'node:crypto'
import { CloseCode } from '../../../code-protocol/errors.ts'
import { DEFAULT_LIMITS } from '../../../code-protocol/limits.ts'
import { HelloMessage, PROTOCOL_VERSION, safeParseFrame } from '../../../code-protocol/messages.ts'
import type { CheckpointListResult, CheckpointRestoreResult } from '../../../code-protocol/tools.ts'
import { tokenOf } from '../access.ts'
import { answer, type Area, found, kept, refuse } from '../area.ts'
import { DeviceConnection, type Greeting } from '../device.ts'
import type { Service } from '../service.ts'
import { chatOf, type FolderPolicy, summary } from './chats.ts'

/**
 * Revoking keeps the record and only drops the token, so the user's own list still shows the
 * device.
 */
interface Device {
  id: number
  name: string
  platform: string
  kind: 'computer' | 'browser'
  revoked: boolean
  /**
   * Set when the device is added and again when its accepted socket closes, not while it is
   * online.
   */
  last_seen_at: string
  /** Without one it can't connect. */
  token: string | null
}

/**
 * The device polls with `device_code`, a person types `user_code`. `device` stays null until the
 * user confirms. `expires` is in milliseconds and is compared with `Date.now()`, not with the
 * service's clock.
 */
interface LinkCode { device_code: string; user_code: string; name: string; platform: string; device: Device | null; expires: number }

/** What a test may set before a device connects. */
export const bridge = kept(() => ({
  greeting: {
    heartbeatIntervalMs: DEFAULT_LIMITS.heartbeatIntervalMs,
    limits: {
      maxFrameBytes: DEFAULT_LIMITS.maxFrameBytes, maxFileBytes: DEFAULT_LIMITS.maxFileBytes,
      maxConcurrentCalls: DEFAULT_LIMITS.maxConcurrentCalls, defaultToolTimeoutMs: DEFAULT_LIMITS.defaultToolTimeoutMs,
    },
  } as Greeting,
  /** Off: a device's greeting stays without an answer. */
  answersHello: true,
  /** Seconds between two polls of a device that waits for its link. */
  pollInterval: 1,
  connections: new Map<number, DeviceConnection>(),
  waiting: [] as ((connection: DeviceConnection) => void)[],
  /** Called for every connection. */
  onConnect: undefined as ((connection: DeviceConnection) => void) | undefined,
}))

/**
 * The list starts with one computer, last seen 26 hours ago. Its token is null, so it stays
 * offline.
 */
export const devices = kept((service): Device[] => [
  { id: 3, name: 'Домашний ноутбук', platform: 'darwin-arm64', kind: 'computer', revoked: false, last_seen_at: new Date(service.now().getTime() - 26 * 3_600_000).toISOString(), token: null },
])

/**
 * A code leaves the list when its token is collected or the user denies it.
 */
const codes = kept((): LinkCode[] => [])

/** The connection of the computer that is online, or of the next one that comes. */
export function connectedDevice(service: Service): Promise<DeviceConnection> {
  // A closed connection isn't taken out of the map here, so the search has to skip it.
  const connection = [...bridge(service).connections.values()].find(({ isOpen }) => isOpen)
  return connection ? Promise.resolve(connection) : nextDevice(service)
}

/** The next connection that greets the service from now on. */
export function nextDevice(service: Service): Promise<DeviceConnection> {
  // There is no timeout: the promise stays pending until a greeting is accepted. Several waiters
  // get the same connection.
  return new Promise((resolve) => { bridge(service).waiting.push(resolve) })
}

/**
 * Chats may hold the id as text or null. `Number(null)` is 0 and ids start at 1, so a chat without
 * a device finds nothing.
 */
export function connectionOf(service: Service, deviceId: string | number | null): DeviceConnection | undefined {
  const connection = bridge(service).connections.get(Number(deviceId))
  return connection?.isOpen ? connection : undefined
}

/** A linked computer without the three steps of linking: for tests of the connection alone. */
export function linkedDevice(service: Service, name = 'Этот компьютер'): { deviceId: string; deviceToken: string } {
  const device = addDevice(service, name, 'linux-x64')
  // The assertion holds because `addDevice` gives each new device a token.
  return { deviceId: String(device.id), deviceToken: device.token! }
}

export default {
  open: {
    'POST /devices/code': ({ service, headers, body }) => {
      if (!headers['x-vesk-domain']) refuse(422, 'Не указан домен')
      const { name, platform } = body<{ name: string; platform: string }>()
      // The code lives for ten minutes: 600,000 ms here, the same 600 seconds in the answer. The
      // user code looks like `KMPA-XWHT`.
      const code = { device_code: randomUUID(), user_code: `${letters(4)}-${letters(4)}`, name, platform, device: null, expires: Date.now() + 600_000 }
      codes(service).push(code)
      return { deviceCode: code.device_code, userCode: code.user_code, interval: bridge(service).pollInterval, expiresIn: 600 }
    },
    'POST /devices/token': ({ service, body }) => {
      const code = codes(service).find(({ device_code: deviceCode }) => deviceCode === body<{ deviceCode: string }>().deviceCode)
      // A denied code has left the list, so the device gets the same 400 as for an unknown one and
      // can stop polling.
      if (!code || code.expires < Date.now()) return answer(400, { error: { message: 'Код не найден или истёк' } })
      // 428 tells the device to go on polling.
      if (!code.device) return answer(428, { error: { message: 'Код ещё не подтверждён' } })
      // The token is handed out once: the next poll with this code gets 400.
      codes(service).splice(codes(service).indexOf(code), 1)
      return { deviceToken: code.device.token, deviceId: code.device.id }
    },
  },

  user: {
    'GET /devices': ({ service }) => ({ data: devices(service).map(asListed) }),
    'GET /devices/pending/:code': ({ service, params }) => {
      // The user sees what asks to be linked, but not the `device_code`, which would be enough to
      // collect the token.
      const { name, platform } = pending(service, params.code!)
      return { name, platform, kind: 'computer', chat_available: true }
    },
    'POST /devices/confirm': ({ service, body }) => {
      const { user_code: userCode, name } = body<{ user_code: string; name?: string }>()
      const code = pending(service, userCode)
      // Setting `device` lets the next poll succeed and also ends the pending state, so the same
      // code can't be confirmed twice. An empty name falls back to the one the device gave.
      code.device = addDevice(service, name || code.name, code.platform)
      return { data: asListed(code.device) }
    },
    'POST /devices/deny': ({ service, body }) => {
      // `pending` refuses an unknown or confirmed code before the splice, so `indexOf` finds its
      // entry.
      codes(service).splice(codes(service).indexOf(pending(service, body<{ user_code: string }>().user_code)), 1)
    },
    'PATCH /devices/:id': ({ service, params, body }) => {
      const device = deviceOf(service, params.id)
      device.name = body<{ name: string }>().name
      return { data: asListed(device) }
    },
    'DELETE /devices/:id': ({ service, params }) => {
      const device = deviceOf(service, params.id)
      // The token is checked only when a socket opens. Clearing it stops a new connection, and the
      // open one has to be closed separately.
      Object.assign(device, { revoked: true, token: null })
      connectionOf(service, device.id)?.close(CloseCode.UNAUTHORIZED, 'revoked')
    },

    'PATCH /chats/:id/device': ({ service, params, body }) => {
      const { device_id: deviceId, workspace_id: workspaceId, policy } = body<{ device_id: string | null; workspace_id: string | null; policy: FolderPolicy }>()
      // The three fields are replaced together, so a null `device_id` detaches the chat from its
      // computer.
      return { data: summary(Object.assign(chatOf(service, params.id), { device_id: deviceId, workspace_id: workspaceId, device_policy: policy })) }
    },
    'PATCH /chats/:id/browser': ({ service, params, body }) => {
      const { device_id: deviceId, policy } = body<{ device_id: string | null; policy: string }>()
      return { data: summary(Object.assign(chatOf(service, params.id), { browser_device_id: deviceId, browser_policy: policy })) }
    },
    'POST /chats/:id/workspace-grants': ({ service, params, body }) => {
      const { workspace_id: workspaceId, policy } = body<{ workspace_id: string; policy: string }>()
      const chat = chatOf(service, params.id)
      // Grants are keyed by workspace: a second grant for the same one replaces its policy.
      chat.workspace_grants[workspaceId] = policy
      return { data: summary(chat) }
    },
    'GET /chats/:id/folder-checkpoints': async ({ service, params }) => {
      const chat = chatOf(service, params.id)
      // An offline computer and a failed call both end in an empty list, not in an error.
      const answered = await connectionOf(service, chat.device_id)?.call({ tool: 'checkpoint_list', params: { chatId: chat.id }, context: { policy: 'read', chatId: chat.id, workspaceId: chat.workspace_id ?? undefined } })
      const list = answered?.ok ? (answered.result as CheckpointListResult).checkpoints : []
      // Checkpoints of other kinds are left out.
      return { checkpoints: list.filter(({ kind }) => kind === 'turn').map(({ id, turnId, createdAt, skipped }) => ({ id, turn_id: Number(turnId), workspace_id: chat.workspace_id, created_at: createdAt, skipped })) }
    },
    'POST /chats/:id/folder-checkpoints/restore': async ({ service, params, body }) => {
      const chat = chatOf(service, params.id)
      const { turn_id: turnId, undo } = body<{ turn_id?: number; undo?: { id: string; workspace_id: string | null }[] }>()
      const connection = connectionOf(service, chat.device_id) ?? refuse(409, 'Устройство не на связи')
      // `undo` names checkpoints directly. Without it the id is built from the turn: turn 7 of
      // chat `c1` gives `turn:c1:7`.
      const wanted = undo ?? [{ id: `turn:${chat.id}:${turnId}`, workspace_id: chat.workspace_id }]
      // The folders are restored in parallel, and a call that answers with an error doesn't stop
      // the others.
      const answers = await Promise.all(wanted.map(async ({ id, workspace_id: workspaceId }) => ({
        workspaceId, answered: await connection.call({ tool: 'checkpoint_restore', params: { id }, timeoutMs: 120_000, context: { policy: 'full', approved: true, chatId: chat.id, workspaceId: workspaceId ?? undefined } }),
      })))
      const results = answers.flatMap(({ workspaceId, answered }) => {
        if (!answered.ok) return []
        const { undoId, changed, changedTotal } = answered.result as CheckpointRestoreResult
        return [{ workspace_id: workspaceId, undo_id: undoId, changed, changed_total: changedTotal }]
      })
      const errors = answers.flatMap(({ workspaceId, answered }) => answered.ok ? [] : [{ workspace_id: workspaceId, ...answered.error }])
      // One restored folder is enough for a normal answer, with the failures beside it in
      // `errors`. If none succeeded, a single `not_found` makes it 404, otherwise 409. An empty
      // `undo` also ends here, with the default text.
      if (!results.length) refuse(errors.some(({ code }) => code === 'not_found') ? 404 : 409, errors[0]?.message ?? 'Откат не прошёл')
      return { results, errors }
    },
  },

  chat: {
    'GET /code-bridge/devices': ({ service }) => ({
      devices: devices(service).filter(({ revoked }) => !revoked).map((device) => {
        // An offline device is still listed, with empty workspaces and capabilities and a null
        // environment.
        const connection = connectionOf(service, device.id)
        return {
          deviceId: String(device.id), name: device.name, platform: device.platform, kind: device.kind, online: Boolean(connection), lastSeenAt: device.last_seen_at,
          workspaces: [...connection?.workspaces.values() ?? []], capabilities: connection?.hello.capabilities ?? [], environment: connection?.environment ?? null,
        }
      }),
    }),
    'POST /code-bridge/devices/:id/workspaces/add-request': async ({ service, params }) => {
      const connection = connectionOf(service, params.id!) ?? refuse(409, 'Устройство не на связи', { error: { code: 'device_offline' } })
      const { ok, workspace, reason } = await connection.askForFolder()
      // A folder that wasn't added is a normal answer with a reason, unlike an offline device,
      // which is refused with 409.
      return ok ? { ok, workspace } : { ok, reason }
    },
  },

  socket: {
    path: '/bridge/v1',
    refuse: (service, request) => byToken(service, tokenOf(request.headers)) ? undefined : 401,
    accept: (service, socket, request) => {
      // Relies on `refuse` having turned away tokens that belong to no device.
      const device = byToken(service, tokenOf(request.headers))!
      // Only the first frame is read as the greeting. Nothing is registered until it passes the
      // checks below.
      socket.once('message', (data) => {
        const hello = safeParseFrame(String(data), HelloMessage)
        const { connections, greeting, answersHello, waiting, onConnect } = bridge(service)
        if (!hello) return socket.close(CloseCode.INVALID_HELLO, 'invalid hello')
        if (!hello.protocolVersions.includes(PROTOCOL_VERSION)) return socket.close(CloseCode.UNSUPPORTED_VERSION, 'unsupported version')
        // The socket stays open, but no connection is registered and waiters go on waiting.
        if (!answersHello) return

        const connection = new DeviceConnection(String(device.id), socket, hello)
        const earlier = connectionOf(service, device.id)
        // The same process has come back before its old connection was known to be lost.
        if (earlier && earlier.hello.client.instanceId === hello.client.instanceId) earlier.close()
        else if (earlier) return socket.close(CloseCode.ALREADY_CONNECTED, 'already connected')
        // A connection turned down above never gets here, so it can't displace the one in use.
        connections.set(device.id, connection)

        // The pings run at the same interval that the device is told in `hello.ack`.
        const heartbeat = setInterval(() => socket.ping(), greeting.heartbeatIntervalMs)
        // Without the clearing the timer would outlive the socket. The map entry stays, and
        // `isOpen` hides it from lookups.
        socket.on('close', () => {
          clearInterval(heartbeat)
          device.last_seen_at = service.now().toISOString()
        })
        // The acknowledgement goes out before `onConnect` and the waiters run, so a call they make
        // comes after it.
        connection.send({ type: 'hello.ack', protocolVersion: PROTOCOL_VERSION, deviceId: String(device.id), connectionId: randomUUID(), server: { name: 'vesk-bridge', version: '1.0.0' }, ...greeting })
        onConnect?.(connection)
        // `splice(0)` empties the queue first, so each waiter is served by one connection and
        // later ones wait for the next.
        for (const resolve of waiting.splice(0)) resolve(connection)
      })
    },
  },
} satisfies Area

function addDevice(service: Service, name: string, platform: string): Device {
  // The extra 0 keeps an empty list from giving `-Infinity`: the first id is then 1. With the
  // starting computer, id 3, the next is 4.
  const id = Math.max(...devices(service).map((device) => device.id), 0) + 1
  const device: Device = { id, name, platform, kind: 'computer', revoked: false, last_seen_at: service.now().toISOString(), token: `device-${id}-${randomUUID()}` }
  devices(service).push(device)
  return device
}

/**
 * Takes out the token, so that lists and answers to the user don't carry it.
 */
function asListed({ token: _token, ...device }: Device) {
  return device
}

/**
 * A device without a token never matches, which keeps revoked ones out.
 */
function byToken(service: Service, token: string): Device | undefined {
  return devices(service).find((device) => device.token !== null && device.token === token)
}

/**
 * Finds revoked devices too. The id from the path is text, so it is compared as a number.
 */
function deviceOf(service: Service, id: string | undefined): Device {
  return found(devices(service).find((device) => device.id === Number(id)), 'Такого устройства нет')
}

/**
 * Forgives spaces around the code and small letters: ` abcd-efgh ` finds `ABCD-EFGH`, but the dash
 * is needed. Confirmed and expired codes count as not found.
 */
function pending(service: Service, userCode: string): LinkCode {
  return found(codes(service).find((code) => code.user_code === userCode.trim().toUpperCase() && !code.device && code.expires > Date.now()), 'Код привязки не найден или истёк')
}

function letters(count: number): string {
  return Array.from({ length: count }, () => 'ABCDEFGHJKLMNPQRSTUVWXYZ'[randomInt(24)]).join('')
}
