/*
 * Runs one answer of mixed blocks through `turnDownloadItems` and checks order, keys, made-up
 * names and the renaming of duplicates.
 */
import { expect, test } from 'vitest'
import type { FeedBlock } from './records'
import { turnDownloadItems } from './turn-download-items'

test('an answer hands out its pictures, films and files in their order', () => {
  const images = (id: string, ...names: string[]) => ({ kind: 'images', id, status: 'done', items: names.map((name) => ({ name, url: '/small.webp', full: '/full.png', fileId: 1 })) })
  // The block still `generating` yields nothing and uses up no number, so that the picture after
  // it is the third: `i:5:2`, `vesk-3.png`.
  const blocks = [
    images('i:0', 'кот.png', ''), { ...images('i:1', 'x'), status: 'generating' }, { kind: 'text', id: 'x:2', text: 'a' },
    { kind: 'video', id: 'v:3', url: '/film', name: '', fileId: 2 },
    { kind: 'file', id: 'd:4', name: 'кот.png', doc: 'other', size: 0, content: 'текст' }, images('i:5', ''),
  ] as unknown as FeedBlock[]
  // A picture and a file are both called `кот.png`, so the later one is numbered.
  expect(turnDownloadItems({ blocks })).toMatchObject([
    { key: 'i:0:0', kind: 'image', name: 'кот.png', thumb: '/small.webp', from: { url: '/full.png', id: 1 } },
    { key: 'i:0:1', name: 'vesk-2.png' },
    { key: 'v:3', kind: 'video', name: 'vesk-video-1.mp4', video: '/film' },
    { key: 'd:4', kind: 'file', name: 'кот (2).png', from: { text: 'текст' } },
    { key: 'i:5:2', name: 'vesk-3.png' },
  ])
})
