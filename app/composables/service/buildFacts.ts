/** Switches on every feature that needs the link to a computer. */
export function isCodeBridgeEnabled(): boolean {
  return useRuntimeConfig().public.codeBridgeEnabled === true
}

export function isChatSearchEnabled(): boolean {
  return useRuntimeConfig().public.chatSearchEnabled === true
}

export function useAppVersion(): string {
  return useRuntimeConfig().public.appVersion
}
