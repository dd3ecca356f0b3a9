/*
 * Serves the user's works, which are small apps whose page is a stored file. Each work points to
 * its file by `file_id`; `sourceOf` follows that link, and `asSent` puts the file's record in
 * place of the id. The `/apps` requests read the same list as the `/works` ones. Pinning and
 * unpinning also push an event to the user.
 */
import { type Area, found, kept } from '../area.ts'
import type { Service } from '../service.ts'
import { fileRecord, files, type StoredFile, storeFile } from './files.ts'

interface Work {
  id: string
  kind: 'app'
  title: string
  description: string
  icon_url: string | null
  version: number
  updated_at: string
  owned: boolean
  pinned: boolean
  app_id: string
  chat_id: string | null
  file_id: number
}

export const works = kept((service): Work[] => {
  // Serves as both `id` and `app_id`, so `/apps/:id` can find the work through `workOf`, which
  // compares `id`.
  const id = '5f0c1a52-7d3e-4b7a-9a64-2c8f4e1d9b30'
  // The file has to be stored first, as the work needs its id.
  const file = storeFile(service, 'habits.html', 'text/html', HABITS)
  return [{ id, kind: 'app', title: 'Трекер привычек', description: 'Отмечайте хорошие дни', icon_url: null, version: 2, updated_at: service.now().toISOString(), owned: true, pinned: false, app_id: id, chat_id: null, file_id: file.id }]
})

export default {
  user: {
    'GET /works': ({ service }) => ({ data: works(service).map((work) => asSent(service, work)) }),
    'GET /works/pinned': ({ service }) => {
      const pinned = works(service).find((work) => work.pinned)
      return { data: pinned ? asSent(service, pinned) : null }
    },
    'GET /works/trash': () => ({ data: [] }),
    'GET /works/:id': ({ service, params }) => ({ data: asSent(service, workOf(service, params.id)) }),
    'DELETE /works/:id': ({ service, params }) => {
      // `workOf` must not return for an unknown id, or `indexOf` would give -1 and the last work
      // would go.
      works(service).splice(works(service).indexOf(workOf(service, params.id)), 1)
    },
    'PATCH /works/:id/pin': ({ service, params }) => {
      // Sets the flag on every work, not just the chosen one, so that pinning one unpins the rest.
      // `GET /works/pinned` takes the first pinned work and counts on there being one at most.
      for (const work of works(service)) work.pinned = work.id === params.id
      service.push('user.1', 'pinned-work.updated')
      return { data: asSent(service, workOf(service, params.id)) }
    },
    'PATCH /works/:id/unpin': ({ service, params }) => {
      const work = workOf(service, params.id)
      work.pinned = false
      service.push('user.1', 'pinned-work.updated')
      return { data: asSent(service, work) }
    },
    'GET /apps/recent': ({ service }) => ({ data: works(service).map(({ id, title, icon_url: icon, owned, updated_at: opened }) => ({ id, title, icon_url: icon, work_id: id, share_token: null, owned, last_opened_at: opened })) }),
    'GET /apps/:id': ({ service, params }) => ({ data: asSent(service, workOf(service, params.id)) }),
    'GET /apps/:id/source': ({ service, params }) => sourceOf(service, workOf(service, params.id)).bytes,
    'GET /chats/:id/apps': ({ service }) => ({ paths: files(service).map(({ name }) => name) }),
  },
} satisfies Area

/**
 * Taking `file_id` out of the rest keeps it from the client. The artifact's version and title come
 * from the work, its path from the file.
 */
function asSent(service: Service, { file_id: _file, ...work }: Work) {
  // `sourceOf` wants a whole `Work`, so the id just taken out is put back for this call.
  const file = fileRecord(sourceOf(service, { ...work, file_id: _file }))
  return { ...work, file: { ...file, artifact: { path: file.name, version: work.version, app_title: work.title, app_id: work.app_id } } }
}

/**
 * `file_id` must name a file still in the list of `files`; sending a work and reading its source
 * both depend on it.
 */
function sourceOf(service: Service, work: Work): StoredFile {
  return found(files(service).find(({ id }) => id === work.file_id))
}

function workOf(service: Service, id: string | undefined): Work {
  return found(works(service).find((work) => work.id === id), 'Такой работы нет')
}

/**
 * Can stand below `works` because the callback there reads it when called with a service, after
 * the module has loaded. The page keeps its state in `aria-pressed` alone: a click turns 'false'
 * into 'true' and back, and the style colours the pressed days.
 */
const HABITS = `<!doctype html>
<html lang="ru"><meta charset="utf-8"><title>Трекер привычек</title>
<style>body{font:16px system-ui;margin:2rem;display:grid;gap:1rem}button{width:3rem;height:3rem;border:1px solid #bbb;border-radius:50%;background:none}button[aria-pressed=true]{background:#5fa36a;color:#fff}</style>
<h1>Прогулка каждый день</h1>
<div id="days"></div>
<script>
for (const day of ['Пн','Вт','Ср','Чт','Пт','Сб','Вс']) {
  const button = document.createElement('button')
  button.textContent = day
  button.setAttribute('aria-pressed', 'false')
  button.onclick = () => button.setAttribute('aria-pressed', String(button.getAttribute('aria-pressed') !== 'true'))
  document.querySelector('#days').append(button)
}
</script></html>`
