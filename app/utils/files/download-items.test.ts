/*
 * Checks the names under which downloads are saved: the extension borrowed from the address,
 * duplicates numbered, archive entries cleaned and the archive named by time.
 */
import { expect, test } from 'vitest'
import { archiveEntryName, archiveFileName, dedupeFileNames, downloadFileName } from './download-items'

// Only the path of the address counts, so `?x=1.mp4` doesn't beat `.WEBM`; `backup` is too long
// for an extension, and `.png` is added.
test.each([
  [' clip ', 'https://a.example/b/c.WEBM?x=1.mp4', 'vesk-video-1.mp4', 'clip.webm'],
  ['', '/files/1.png', 'vesk-1.jpg', 'vesk-1.png'],
  ['', 'https://a.example/', 'vesk-1.jpg', 'vesk-1.jpg'],
  ['photo.JPG', '/1.png', 'vesk-1.jpg', 'photo.JPG'],
  ['версия 2.backup', '/1.png', 'vesk-1.jpg', 'версия 2.backup.png'],
])('%j at %s is saved as %s', (name, url, fallback, saved) => {
  expect(downloadFileName(name, url, fallback)).toBe(saved)
})

test.each([
  ['photo.jpg Photo.jpg photo.jpg', 'photo.jpg Photo (2).jpg photo (3).jpg'],
  ['.env .env notes notes', '.env .env (2) notes notes (2)'],
])('%s become %s', (names, unique) => {
  expect(dedupeFileNames(names.split(' ').map((name) => ({ name }))).map(({ name }) => name).join(' ')).toBe(unique)
})

test('names count on until one is free', () => {
  // The third finds `a (2).txt` taken and goes on to 3; the fourth counts from its own name, hence
  // `a (2) (2).txt`.
  const names = ['a.txt', 'a (2).txt', 'a.txt', 'a (2).txt'].map((name) => ({ name }))
  expect(dedupeFileNames(names).map(({ name }) => name)).toEqual(['a.txt', 'a (2).txt', 'a (3).txt', 'a (2) (2).txt'])
})

test.each([
  ['../../.bashrc', '.._.._.bashrc'], ['C:\\x\u0000.txt', 'C__x_.txt'], ['..', 'file'], ['отчёт №1.pdf', 'отчёт №1.pdf'], ['.env', '.env'],
])('%j stands in an archive as %s', (name, entry) => {
  expect(archiveEntryName(name)).toBe(entry)
})

test('an archive is named by its minute', () => {
  // Month 0 is January.
  expect(archiveFileName(new Date(2026, 0, 9, 12, 5))).toBe('vesk-2026-01-09-1205.zip')
})
