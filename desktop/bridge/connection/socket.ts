import { WebSocket, type RawData } from 'ws'
import type { ClientMessage } from '../../../code-protocol/messages.ts'
import { LONGEST_TIMER_MS } from '../util/longest-timer.ts'

const HANDSHAKE_TIMEOUT_MS = 20_000

export interface SocketOptions {
  url: string
  token: string
  maxFrameBytes: number
  silenceTimeoutMs: number
}

export interface SocketListener {
  onOpen: () => void
  onText: (text: string) => void
  /** The server answered with this HTTP status instead of a connection; `onClose` follows. */
  onRefused: (status: number) => void
  onError: (message: string) => void
  onClose: (code: number, reason: string) => void
}

/** One connection to the bridge server, from the handshake to its end. It never reports anything after `close`. */
export class BridgeSocket {
  maxFrameBytes: number
  private readonly socket: WebSocket
  private silence: NodeJS.Timeout | undefined

  constructor({ url, token, maxFrameBytes, silenceTimeoutMs }: SocketOptions, listener: SocketListener) {
    this.maxFrameBytes = maxFrameBytes
    this.socket = new WebSocket(url, {
      headers: { authorization: `Bearer ${token}` },
      maxPayload: maxFrameBytes,
      handshakeTimeout: HANDSHAKE_TIMEOUT_MS,
      followRedirects: false,
    })
    this.socket.on('open', () => {
      this.watchSilence(silenceTimeoutMs)
      listener.onOpen()
    })
    this.socket.on('ping', () => this.silence?.refresh())
    this.socket.on('pong', () => this.silence?.refresh())
    this.socket.on('message', (data, isBinary) => {
      this.silence?.refresh()
      if (!isBinary && sizeOf(data) <= this.maxFrameBytes) listener.onText(data.toString())
    })
    this.socket.on('unexpected-response', (_request, response) => {
      listener.onRefused(response.statusCode ?? 0)
      this.terminate()
    })
    this.socket.on('error', (error: NodeJS.ErrnoException) => listener.onError(error.message || error.code || error.name))
    this.socket.on('close', (code, reason) => {
      clearTimeout(this.silence)
      listener.onClose(code, reason.toString())
    })
  }

  get isOpen(): boolean {
    return this.socket.readyState === WebSocket.OPEN
  }

  /** False when the frame did not go out: the connection is not open, or the frame is too large for it. */
  send(message: ClientMessage): boolean {
    if (!this.isOpen) return false
    const frame = JSON.stringify(message)
    if (Buffer.byteLength(frame) > this.maxFrameBytes) return false
    this.socket.send(frame)
    return true
  }

  /** Resolves when the frame is written, or can no longer be. */
  write(message: ClientMessage): Promise<boolean> {
    return new Promise((resolve) => {
      if (!this.isOpen) return resolve(false)
      this.socket.send(JSON.stringify(message), (error) => resolve(!error))
    })
  }

  /** Ends the connection when nothing at all comes from the server for so long. */
  watchSilence(timeoutMs: number): void {
    clearTimeout(this.silence)
    this.silence = setTimeout(() => this.terminate(), Math.min(timeoutMs, LONGEST_TIMER_MS))
  }

  /** Abruptly; `onClose` follows. */
  terminate(): void {
    this.ignoreErrors()
    this.socket.terminate()
  }

  close(code: number, reason: string): void {
    clearTimeout(this.silence)
    const { isOpen } = this
    this.socket.removeAllListeners()
    this.ignoreErrors()
    if (isOpen) this.socket.close(code, reason)
    else this.socket.terminate()
  }

  /** Terminating a connection that is not yet made raises an error, which nobody needs to hear. */
  private ignoreErrors(): void {
    this.socket.removeAllListeners('error')
    this.socket.on('error', () => undefined)
  }
}

function sizeOf(data: RawData): number {
  return Array.isArray(data) ? data.reduce((size, { length }) => size + length, 0) : data.byteLength
}
