/*
 * Turns the allowed import directions between folders into lint errors, next to a few general
 * rules. For each kind of folder the overrides go from broad to narrow: the whole folder, then its
 * rooms, then `files`, then the floor. Where two overrides set the same rule for a file, the later
 * one replaces the earlier one's options, so the narrower ones repeat the walls of the broader.
 * That is also why the exemption for tests and their helpers has to stay last.
 */
import { defineConfig } from 'oxlint'

// Which way imports go. The patterns match at any depth, so `../` is no way around them.

/** What a folder may not import, and what a developer who tries reads. */
interface Wall { group: string[]; message: string }

/** The rooms of the interface. The floor knows none of them, `files` only the floor, and `shell` is known by none. */
const FLOOR = ['kit', 'service']
/**
 * A folder that isn't listed here gets only the broad override of its kind. `shell` is such a
 * case: its files may import any room, and nothing below forbids them `shell` itself. A new room
 * has to be added here, or it may import `shell` and `files` may import it.
 */
const ROOMS = [
  'account', 'apps', 'assistants', 'cards', 'chat', 'composer', 'devices', 'feed', 'gallery', 'games', 'help', 'look', 'markdown',
  'panel', 'personas', 'settings', 'sidebar', 'tasks',
]

/**
 * `above` is what the folders of a kind may not import. `within` can be called here because
 * function declarations are hoisted.
 */
const KINDS = [
  { folders: ['utils'], above: ['vue', '#imports', '#components', ...within('components', 'composables', 'stores')], reason: 'Utils are pure: no Vue, no requests, no state. Put what needs those into a composable.' },
  { folders: ['composables'], above: within('components'), reason: 'State doesn’t know how it is shown. Let the component call the composable.' },
  { folders: ['stores'], above: within('components', 'shell'), reason: 'Stores don’t know who uses them.' },
  { folders: ['components', 'middleware', 'plugins'], above: [], reason: '' },
]

const NO_PAGES: Wall = { group: within('pages', 'layouts'), message: 'Pages and frames use all else and are used by the router alone.' }
const NO_HOST: Wall = { group: [...within('desktop', 'dev'), 'electron'], message: 'The interface also runs in a plain browser: talk to the host through `desktopInvoke`.' }
const NO_INTERFACE: Wall = { group: within('app', 'dev'), message: 'The host and the interface share only `code-protocol`.' }
const NO_SHELL: Wall = { group: within('shell'), message: 'The shell puts the rooms together. What a room needs from it belongs further down: `kit`, `service` or a room.' }

/** Vue and Nuxt come without an import, so utils must not name them either. */
const GLOBALS = ['ref', 'shallowRef', 'computed', 'reactive', 'watch', 'watchEffect', 'useState', 'useNuxtApp', 'useRoute', 'useRouter', 'useI18n', 'useToast', '$fetch', 'localStorage', 'sessionStorage']

export default defineConfig({
  plugins: ['typescript', 'import', 'unicorn', 'vue'],
  categories: { correctness: 'error' },
  rules: {
    // Also of types: files that need each other can't be read one by one.
    'import/no-cycle': ['error', { ignoreTypes: false }],
    'typescript/no-explicit-any': 'error',
    'typescript/no-non-null-assertion': 'off',
    'eqeqeq': ['error', 'always', { null: 'ignore' }],
    'prefer-const': 'error',
    'no-var': 'error',
  },
  ignorePatterns: ['.nuxt', '.output', '.cache', 'dist'],
  overrides: [
    ...KINDS.flatMap(({ folders, above, reason }) => {
      // An empty `above` adds no wall, so components, middleware and plugins start with two walls
      // and the other kinds with three.
      const walls = [NO_PAGES, NO_HOST, ...(above.length ? [{ group: above, message: reason }] : [])]
      const inRoom = (...rooms: string[]) => folders.flatMap((folder) => rooms.map((room) => `app/${folder}/${room}/**`))
      return [
        closed(folders.map((folder) => `app/${folder}/**`), walls),
        closed(inRoom(...ROOMS), [...walls, NO_SHELL]),
        closed(inRoom('files'), [...walls, NO_SHELL, { group: within(...ROOMS), message: 'Files are below the rooms: they know only `kit` and `service`.' }]),
        ...FLOOR.map((room) => closed(inRoom(room), [
          ...walls, NO_SHELL, { group: within('files', ...ROOMS, ...FLOOR.filter((other) => other !== room)), message: `Every room stands on \`${room}\`, so it knows none of them.` },
        ])),
      ]
    }),
    {
      files: ['app/utils/**'],
      rules: { 'no-restricted-globals': ['error', ...GLOBALS.map((name) => ({ name, message: 'Utils are pure: no Vue, no requests, no storage.' }))] },
    },
    closed(['desktop/**'], [NO_INTERFACE]),
    closed(['desktop/bridge/tools/**'], [NO_INTERFACE, {
      group: ['node:fs', 'node:fs/**'], message: 'A command may put a link in the place of any directory at any moment. What is in `desktop/bridge/files` doesn’t follow it.',
    }]),
    closed(['code-protocol/**'], [{ group: ['../**', 'node:*', 'node:*/**'], message: 'The protocol runs anywhere and needs nothing.' }]),
    { files: ['**/*.{test,fixture,soak,bench}.ts'], rules: { 'no-restricted-imports': 'off', 'no-restricted-globals': 'off' } },
  ],
})

function within(...folders: string[]): string[] {
  return folders.map((folder) => `**/${folder}/**`)
}

/**
 * Pass the complete list of walls, since lists from several matching overrides aren't merged: the
 * one for `desktop/bridge/tools` has to name `NO_INTERFACE` again.
 */
function closed(files: string[], patterns: Wall[]) {
  return { files, rules: { 'no-restricted-imports': ['error' as const, { patterns }] as ['error', { patterns: Wall[] }] } }
}
