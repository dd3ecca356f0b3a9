/** Set while the service doesn't answer: guards let everything pass and the pause screen shows. */
export function useServiceUnavailable() {
  return useState('serviceUnavailable', () => false)
}
