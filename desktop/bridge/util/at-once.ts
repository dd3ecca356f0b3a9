/** Works on all items, so many side by side. */
export async function atOnce<T>(count: number, items: Iterable<T>, work: (item: T) => Promise<void>): Promise<void> {
  const waiting = items[Symbol.iterator]()
  await Promise.all(Array.from({ length: count }, async () => {
    for (let next = waiting.next(); !next.done; next = waiting.next()) await work(next.value)
  }))
}
