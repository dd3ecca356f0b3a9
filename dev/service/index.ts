/**
 * Stand-in for the online service, on loopback. To add an answer, write it into its area's file in `areas/`
 * (a new file there joins by itself): `'GET /things/:id': ({ service, params }) => ({ data: … })`.
 * What an area remembers is `kept(() => seed)`; tests read and change it: `chats(service)[0].name`.
 *
 * The assistant's replies are scenes in `assistant/scenes/`, chosen by words of the question; a test puts its own in
 * place with `answerNextWith`. `connectedDevice` gives the computer that is online, to call its tools.
 * What a test can do to calls stands in `controls.ts`.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { WebSocketServer } from 'ws'
import { endpointsOf } from '../endpoints.ts'
import { SEED_TOKEN } from './access.ts'
import type { Area } from './area.ts'
import { CallControls } from './controls.ts'
import { loadFolder } from './folder.ts'
import { createAnswering } from './http.ts'
import { Realtime } from './realtime.ts'
import type { Service } from './service.ts'

export type { Service }

export interface ServiceOptions {
  /** A free one when not given. */
  port?: number
  /** Who opens the interface for the first time is signed in as the seeded account. */
  signedIn?: boolean
  /** Milliseconds between two words of a reply. */
  pace?: number
  now?: () => Date
}

export async function startService({ port = 0, signedIn = true, pace = 25, now = () => new Date() }: ServiceOptions = {}): Promise<Service> {
  const areas = await loadFolder<Area>(new URL('./areas/', import.meta.url))
  const controls = new CallControls()
  let realtime = new Realtime()
  let server: Server
  let connections: Set<Socket>

  const listen = async (wanted: number) => {
    const answering = createAnswering(service, areas, (asked) => controls.meet(asked))
    server = createServer((request, response) => { answering(request, response).catch(() => response.destroy()) })
    connections = new Set()
    server.on('connection', (socket) => {
      connections.add(socket)
      socket.on('close', () => connections.delete(socket))
    })
    realtime = new Realtime()
    acceptSockets(server, service, areas, realtime)
    await new Promise<void>((resolve, reject) => { server.once('error', reject).listen(wanted, '127.0.0.1', resolve) })
    return (server.address() as AddressInfo).port
  }

  const service: Service = Object.assign(controls, {
    url: '', port, endpoints: endpointsOf(port), userToken: signedIn ? SEED_TOKEN : undefined, memory: new Map(), pace, lag: 0, now,
    push: (channel: string, event: string, payload: unknown = {}) => {
      if (service.lag) setTimeout(() => realtime.push(channel, event, payload), service.lag)
      else realtime.push(channel, event, payload)
    },
    listeners: (channel: string) => realtime.listeners(channel),
    goAway: async () => {
      const closed = new Promise((resolve) => { server.close(resolve) })
      for (const socket of connections) socket.destroy()
      await closed
    },
    comeBack: async () => { await listen(service.port) },
    close: async () => { if (server.listening) await service.goAway() },
    [Symbol.asyncDispose]: () => service.close(),
  })

  for (const area of areas) area.start?.(service)
  service.port = await listen(port)
  service.endpoints = endpointsOf(service.port)
  service.url = service.endpoints.host.webUrl
  return service
}

function acceptSockets(server: Server, service: Service, areas: Area[], realtime: Realtime) {
  const sockets = new WebSocketServer({ noServer: true })
  server.on('upgrade', (request, socket, head) => {
    const path = new URL(request.url ?? '/', 'http://service').pathname
    const key = path.match(/^\/ws\/app\/([^/]+)$/)?.[1]
    if (key) return sockets.handleUpgrade(request, socket, head, (webSocket) => realtime.accept(webSocket, key))
    const area = areas.find(({ socket }) => socket?.path === path)?.socket
    const refusal = area ? area.refuse?.(service, request) : 404
    if (!area || refusal) return socket.end(`HTTP/1.1 ${refusal} Refused\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`)
    sockets.handleUpgrade(request, socket, head, (webSocket) => area.accept(service, webSocket, request))
  })
}
