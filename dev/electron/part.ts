/**
 * Lets a few members stand for a whole object of Electron's: each is checked against the real type, and asking for
 * one that isn't there fails with its name in place of "undefined is not a function".
 */
export function partOf<Whole extends object>(name: string, members: Partial<Whole>): Whole {
  return new Proxy(members, {
    get(target, key) {
      // A promise looks for `then`, a printer for symbols.
      if (key in target || typeof key === 'symbol' || key === 'then' || key === 'toJSON') return Reflect.get(target, key)
      throw new Error(`The stand-in shell has no ${name}.${key}`)
    },
  }) as Whole
}
