/** Where the service's numbered pieces stand in a reply's content, while the list around them changes. */
export class Positions {
  #places = new Map<number, number>()

  get(index: number): number | undefined {
    return this.#places.get(index)
  }

  set(index: unknown, place: number): void {
    if (typeof index === 'number') this.#places.set(index, place)
  }

  clear(): void {
    this.#places.clear()
  }

  /** Makes room for a new piece. It goes before the pieces with higher numbers: of several at once any may speak first. */
  insert(index: unknown, count: number, length: number): number {
    if (typeof index !== 'number') return length
    const later = [...this.#places].filter(([other]) => other > index).map(([, place]) => place)
    const place = Math.min(length, ...later)
    if (place < length) this.#shift(place, count)
    this.#places.set(index, place)
    return place
  }

  /** The part at a place gave way to so many others. */
  replaced(place: number, count: number): void {
    if (!count) for (const [index, other] of this.#places) if (other === place) this.#places.delete(index)
    this.#shift(place + 1, count - 1)
  }

  /** Forgets the pieces from an index on, and tells where the first of them stood. */
  cutFrom(index: number): number | undefined {
    const cut = [...this.#places].filter(([other]) => other >= index)
    for (const [other] of cut) this.#places.delete(other)
    return cut.length ? Math.min(...cut.map(([, place]) => place)) : undefined
  }

  #shift(from: number, by: number): void {
    for (const [index, place] of this.#places) if (place >= from) this.#places.set(index, place + by)
  }
}
