/** The service no longer takes this device's token: the frame tells the user once. */
export function useSessionEnded() {
  return useState('sessionEnded', () => false)
}
