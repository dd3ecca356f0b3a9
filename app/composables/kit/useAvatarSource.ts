/** Picks the picture of an avatar; without one the avatar draws itself. */
export function useAvatarSource() {
  return (url: string | null | undefined, _fallback?: string): string | undefined => url || undefined
}
