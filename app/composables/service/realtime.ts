import type Echo from 'laravel-echo'
import type { ChannelAuthorizationCallback } from 'pusher-js'
import { useGuestToken, useUserToken } from '~/composables/service/tokens'
import { useUserState } from '~/composables/service/useUserState'

export type Realtime = Echo<'reverb'>

/** Begins something on the realtime client as soon as that stands, if ever. Gives the function that ends it. */
export function onRealtime(begin: (echo: Realtime) => () => void): () => void {
  let end = () => {}
  let isOver = false
  const { $echo } = useNuxtApp() as { $echo?: Promise<Realtime | undefined> }
  void $echo?.then((echo) => { if (echo && !isOver) end = begin(echo) })
  return () => {
    if (isOver) return
    isOver = true
    end()
  }
}

export interface ChannelListener {
  /** By event name with its leading dot: `.turn.created`. */
  events: Record<string, (payload: never) => void>
  /** The channel stands late, or again after a break: what was sent before didn't arrive. */
  resubscribed?: () => void
}

/** Whoever listens has just loaded what is there: a moment later nothing can be missing yet. */
const LATE = 5000

/** The client asks once for leave to listen; after a refusal it would stay deaf until the connection breaks. */
const NEXT_SUBSCRIPTION = 3000

const listenerCounts = new Map<string, number>()

/** Listens on a private channel, which many may share: it is left with its last listener. Gives the function that ends it. */
export function listenPrivately(name: string, listener: ChannelListener): () => void {
  return onRealtime((echo) => listen(echo, name, listener))
}

function listen(echo: Realtime, name: string, { events, resubscribed }: ChannelListener): () => void {
  const channel = echo.private(name)
  let wasSubscribed = channel.subscription.subscribed
  const askedAt = Date.now()
  const subscribed = () => {
    if (wasSubscribed || Date.now() - askedAt > LATE) resubscribed?.()
    wasSubscribed = true
  }
  let retry: ReturnType<typeof setTimeout> | undefined
  const failed = () => {
    clearTimeout(retry)
    retry = setTimeout(() => { if (echo.connector.pusher.connection.state === 'connected') channel.subscription.subscribe() }, NEXT_SUBSCRIPTION)
  }
  channel.subscription.bind('pusher:subscription_succeeded', subscribed)
  channel.subscription.bind('pusher:subscription_error', failed)
  for (const [event, handler] of Object.entries(events)) channel.listen(event, handler)
  listenerCounts.set(name, (listenerCounts.get(name) ?? 0) + 1)

  return () => {
    clearTimeout(retry)
    channel.subscription.unbind('pusher:subscription_succeeded', subscribed)
    channel.subscription.unbind('pusher:subscription_error', failed)
    for (const [event, handler] of Object.entries(events)) channel.stopListening(event, handler)
    const left = listenerCounts.get(name)! - 1
    listenerCounts.set(name, left)
    if (!left) echo.leave(name)
  }
}

/** Loads the client and connects. */
export async function connectRealtime(): Promise<Realtime | undefined> {
  const { reverbKey, reverbHost, reverbPort, reverbScheme, reverbPath } = useRuntimeConfig().public
  const user = useUserState()
  const userToken = useUserToken()
  const guestToken = useGuestToken()
  const libraries = await Promise.all([import('laravel-echo'), import('pusher-js')]).catch((failure) => console.error('[echo]', failure))
  if (!libraries) return undefined
  const [{ default: EchoClient }, { default: Pusher }] = libraries

  async function authorize({ socketId, channelName }: { socketId: string; channelName: string }, callback: ChannelAuthorizationCallback) {
    const token = user.value.is_guest ? guestToken.value : userToken.value
    try {
      const response = await fetch(authorizationUrl(reverbScheme, reverbHost, reverbPort), {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', 'Authorization': `Bearer ${token ?? ''}` },
        body: JSON.stringify({ socket_id: socketId, channel_name: channelName }),
      })
      if (!response.ok) throw new Error(`broadcasting/auth ${response.status}`)
      callback(null, await response.json())
    } catch (failure) {
      callback(failure as Error, null)
    }
  }

  const port = Number(reverbPort) || 8080
  return new EchoClient({
    broadcaster: 'reverb',
    key: reverbKey,
    wsHost: reverbHost,
    wsPort: port,
    wssPort: port,
    wsPath: reverbPath,
    forceTLS: reverbScheme === 'https',
    enabledTransports: ['ws', 'wss'],
    channelAuthorization: { customHandler: authorize } as never,
    Pusher,
  })
}

function authorizationUrl(scheme: string, host: string, port: string): string {
  const isUsual = port === (scheme === 'https' ? '443' : '80')
  return `${scheme}://${host}${isUsual ? '' : `:${port}`}/api/broadcasting/auth`
}
