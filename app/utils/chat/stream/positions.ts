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

  /** The part at a place gave way to so many others. */
  replaced(place: number, count: number): void {
    for (const [index, other] of this.#places) {
      if (other > place) this.#places.set(index, other + count - 1)
      else if (other === place && !count) this.#places.delete(index)
    }
  }

  /** Forgets the pieces from an index on, and tells where the first of them stood. */
  cutFrom(index: number): number | undefined {
    const cut = [...this.#places].filter(([other]) => other >= index)
    for (const [other] of cut) this.#places.delete(other)
    return cut.length ? Math.min(...cut.map(([, place]) => place)) : undefined
  }
}
