/*
 * Keeps games in memory, so that a client can read one and write its progress back. `createGame`
 * starts a game for other areas, and the routes only find it by id. No rules are checked here: the
 * state, the result and the score are stored as they come.
 */
import { randomUUID } from 'node:crypto'
import { type Area, found, kept } from '../area.ts'
import type { Service } from '../service.ts'

export type GameKind = 'tictactoe' | 'chess' | 'checkers' | 'battleship' | 'durak'

interface Game {
  id: string
  game: GameKind
  /**
   * Null until the first write.
   */
  state: unknown
  status: 'playing' | 'won' | 'lost' | 'draw'
  round: number
  score: { user: number; vesk: number; draw: number }
  settings: { difficulty: 'easy' | 'medium' | 'hard'; user_side: string }
}

/**
 * The side the user plays in a new game.
 */
const SIDES: Record<GameKind, string> = { tictactoe: 'x', chess: 'white', checkers: 'white', battleship: 'first', durak: 'first' }

export const games = kept((): Game[] => [])

export function createGame(service: Service, kind: GameKind): Game {
  const game: Game = {
    id: randomUUID(), game: kind, state: null, status: 'playing', round: 1,
    score: { user: 0, vesk: 0, draw: 0 }, settings: { difficulty: 'medium', user_side: SIDES[kind] },
  }
  games(service).push(game)
  return game
}

export default {
  user: {
    'GET /games/:id': ({ service, params }) => ({ data: gameOf(service, params.id) }),
    'PUT /games/:id': ({ service, params, body }) => {
      // Only these five fields are taken, so a write can't change the game's `id` or kind.
      const { state, status, round, score, settings } = body<Game>()
      return { data: Object.assign(gameOf(service, params.id), { state, status, round, score, settings }) }
    },
  },
} satisfies Area

function gameOf(service: Service, id: string | undefined): Game {
  return found(games(service).find((game) => game.id === id), 'Такой игры нет')
}
