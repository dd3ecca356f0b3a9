/** The code of a link that was opened to connect a device, for the settings' section of devices. */
export function useDeviceLinkCode() {
  return useState('device-link-code', () => '')
}
