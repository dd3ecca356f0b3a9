/** So many of a list, by chance, in the order of the list. */
export function pickRandomInOrder<T>(list: T[], count: number, random = Math.random): T[] {
  if (list.length <= count) return [...list]
  const picked = new Set<number>()
  while (picked.size < count) picked.add(Math.floor(random() * list.length))
  return list.filter((_, index) => picked.has(index))
}
