/*
 * Keeps which sockets follow which channel and passes pushed events on to them. A socket first
 * learns its id, then subscribes; for a private channel it must bring a signature over that id and
 * the channel's name. Pushes and listener counts look under both the plain and the private name.
 */
import { createHmac, randomInt } from 'node:crypto'
import type { WebSocket } from 'ws'

const SECRET = 'stand-in'

/** The realtime server: Pusher protocol 7. */
export class Realtime {
  #channels = new Map<string, Set<WebSocket>>()

  accept(socket: WebSocket, key: string) {
    const socketId = `${randomInt(1, 1e9)}.${randomInt(1, 1e9)}`
    const send = (event: string, data: unknown, channel?: string) => socket.send(frame(event, data, channel))
    send('pusher:connection_established', { socket_id: socketId, activity_timeout: 30 })

    socket.on('message', (bytes) => {
      const { event, data } = JSON.parse(String(bytes)) as { event: string; data?: { channel?: string; auth?: string } }
      const channel = data?.channel ?? ''
      if (event === 'pusher:ping') send('pusher:pong', {})
      if (event === 'pusher:unsubscribe') this.#channels.get(channel)?.delete(socket)
      if (event !== 'pusher:subscribe') return
      // The signature includes this connection's id, so one made for another socket is turned
      // away.
      if (channel.startsWith('private-') && data?.auth !== sign(key, socketId, channel)) {
        return send('pusher:subscription_error', { type: 'AuthError', error: 'The channel was not authorised', status: 401 }, channel)
      }
      const members = this.#channels.get(channel) ?? new Set()
      // A Set holds a socket once, so subscribing twice doesn't double its events.
      this.#channels.set(channel, members.add(socket))
      send('pusher_internal:subscription_succeeded', {}, channel)
    })
    socket.on('close', () => { for (const members of this.#channels.values()) members.delete(socket) })
  }

  /** A channel is named as the interface names it: `user.1`, `chat.{id}`, `system`. */
  push(channel: string, event: string, payload: unknown) {
    // The frame carries the name the socket subscribed to; a socket in both channels gets the
    // event twice.
    for (const name of [channel, `private-${channel}`]) {
      for (const socket of this.#channels.get(name) ?? []) socket.send(frame(event, payload, name))
    }
  }

  listeners(channel: string): number {
    return [channel, `private-${channel}`].reduce((sum, name) => sum + (this.#channels.get(name)?.size ?? 0), 0)
  }
}

export function sign(key: string, socketId: string, channel: string): string {
  return `${key}:${createHmac('sha256', SECRET).update(`${socketId}:${channel}`).digest('hex')}`
}

function frame(event: string, data: unknown, channel?: string): string {
  // The data is JSON inside JSON, as the protocol has it, so a client parses it a second time.
  return JSON.stringify({ event, data: JSON.stringify(data), ...(channel && { channel }) })
}
