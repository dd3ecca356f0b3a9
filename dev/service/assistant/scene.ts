import type { Chat } from '../areas/chats.ts'
import type { Service } from '../service.ts'
import type { Run } from '../run.ts'
import { type Item, text, type ToolOutput } from '../turns.ts'

export interface Place { service: Service; chat: Chat }

/** How a reply goes, step by step. */
export type Script = (reply: Run, place: Place) => Promise<unknown>

export interface Scene {
  /** Words of the question that call for this scene. */
  when: RegExp
  /** Whether it can play here. */
  fits?: (place: Place) => boolean
  play: Script
}

export function content(...items: (Item | string)[]): ToolOutput {
  return { type: 'content', content: items.map((item) => typeof item === 'string' ? text(item) : item) }
}

export function wait(milliseconds: number): Promise<void> {
  return new Promise((resolve) => { setTimeout(resolve, milliseconds) })
}
