/** One record made of several. Parts that share a key don't compile: the later would silently take the place of the earlier. */
export function join<Parts extends object[]>(...parts: Distinct<Parts>): Joined<Parts> {
  return Object.assign({}, ...parts) as Joined<Parts>
}

type Distinct<Parts extends object[]> = [SharedKeys<Parts>] extends [never] ? Parts : { 'Two parts have this key': SharedKeys<Parts> }[]

type SharedKeys<Parts extends object[], Seen = never> = Parts extends [infer First, ...infer Rest extends object[]]
  ? (keyof First & Seen) | SharedKeys<Rest, Seen | keyof First>
  : never

type Joined<Parts extends object[]> = Parts extends [infer First, ...infer Rest extends object[]] ? First & Joined<Rest> : unknown
