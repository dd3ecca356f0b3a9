/*
 * Plays the computer of a chat: its files, a folder view of them and checkpoints to return to.
 * Each computer is a flat record from path to text, and folders are worked out from the paths. The
 * computers are made on first use for the chats in cloud mode at that moment, then kept by chat
 * id. Restoring swaps the files and adds a checkpoint of what was there before.
 */
import { randomUUID } from 'node:crypto'
import { posix } from 'node:path'
import { answer, type Area, found, kept, refuse } from '../area.ts'
import type { Service } from '../service.ts'
import { chatOf, chats } from './chats.ts'

/**
 * A checkpoint holds a full set of files, not the changes since the one before.
 */
interface Computer { files: Record<string, string>; checkpoints: { id: string; kind: 'turn' | 'restore'; turnId: number | null; createdAt: string; skipped: string[]; files: Record<string, string> }[] }

/** The computers of the chats that have one. */
const computers = kept((service) => new Map(chats(service).filter(({ workspace_mode: mode }) => mode === 'cloud').map((chat): [string, Computer] => [chat.id, {
  files: { 'смета.csv': 'Статья;Сумма\nПлитка;22200\nКлей;3240\nРабота;26400\n', 'чеки/плитка.txt': 'Плитка 12 м², 22 200 ₽\n' },
  checkpoints: [{ id: randomUUID(), kind: 'turn', turnId: chat.turns[0]?.id ?? null, createdAt: chat.last_activity_at, skipped: [], files: {} }],
}])))

export default {
  chat: {
    'GET /chats/:id/computer': ({ service, params }) => {
      const chat = chatOf(service, params.id)
      if (chat.workspace_mode !== 'cloud') refuse(404, 'У этого чата нет своего компьютера')
      return { location: 'host-1', running: chat.activity === 'running', jobs: 0, used: computers(service).has(chat.id) }
    },
    'GET /chats/:id/computer/files': ({ service, params, query }) => {
      const { files } = computerOf(service, params.id)
      // Without a path the listing starts at the root, '.'.
      const folder = posix.normalize(query.get('path') || '.')
      const inside = Object.entries(files).flatMap(([path, text]) => {
        // Seen from 'чеки', 'чеки/плитка.txt' becomes 'плитка.txt' and is kept, while 'смета.csv'
        // becomes '../смета.csv' and is dropped.
        const rest = posix.relative(folder, path)
        return rest.startsWith('..') ? [] : [{ path, rest, size: Buffer.byteLength(text) }]
      })
      // A deeper path stands for its first folder: from the root 'чеки/плитка.txt' gives 'чеки'.
      // The set names a folder once, however many files it has.
      const folders = new Set(inside.filter(({ rest }) => rest.includes('/')).map(({ rest }) => posix.join(folder, rest.split('/')[0]!)))
      return {
        entries: [
          ...[...folders].map((path) => ({ path, type: 'dir' })),
          ...inside.filter(({ rest }) => !rest.includes('/')).map(({ path, size }) => ({ path, type: 'file', size })),
        ],
        truncated: false,
      }
    },
    'GET /chats/:id/computer/file': ({ service, params, query }) => {
      // The path must equal a key exactly. An empty file is still found, since only a missing one
      // gives 404.
      return answer(200, found(computerOf(service, params.id).files[query.get('path') ?? ''], 'Такого файла нет'), { 'Content-Type': 'application/octet-stream' })
    },
    'GET /chats/:id/computer/checkpoints': ({ service, params }) => ({ checkpoints: computerOf(service, params.id).checkpoints.map(({ files: _files, ...checkpoint }) => checkpoint) }),
    'POST /chats/:id/computer/checkpoints/:checkpoint/restore': ({ service, params }) => {
      const computer = computerOf(service, params.id)
      // Checked before anything changes, so a refused restore leaves files and checkpoints alone.
      if (chatOf(service, params.id).activity === 'running') refuse(409, 'Ассистент сейчас работает в папке')
      const { files } = found(computer.checkpoints.find(({ id }) => id === params.checkpoint))
      // The present files are put aside before they are replaced, so a restore can itself be taken
      // back.
      computer.checkpoints.push({ id: randomUUID(), kind: 'restore', turnId: null, createdAt: service.now().toISOString(), skipped: [], files: computer.files })
      // Copied, so that the live files and the checkpoint do not share one record. Restoring the
      // seeded checkpoint, which has no files, empties the folder.
      computer.files = { ...files }
      return { restored: true }
    },
  },
} satisfies Area

/**
 * An unknown chat is refused first with its own message, then a chat that has no computer.
 */
function computerOf(service: Service, chatId: string | undefined): Computer {
  return found(computers(service).get(chatOf(service, chatId).id), 'У этого чата нет своего компьютера')
}
