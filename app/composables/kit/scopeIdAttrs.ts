/** For what a component renders outside its own tree: its scoped styles apply there too. */
export function scopeIdAttrs(): Record<string, string> {
  const type = getCurrentInstance()?.type as { __scopeId?: string } | undefined
  return type?.__scopeId ? { [type.__scopeId]: '' } : {}
}
