/** How many of the bytes are whole characters: the last one may still be on its way. */
export function utf8Boundary(bytes: Uint8Array): number {
  let lead = bytes.length - 1
  while (lead >= 0 && bytes.length - lead < 4 && isContinuation(bytes[lead]!)) lead--
  if (lead < 0 || isContinuation(bytes[lead]!)) return bytes.length
  return lead + lengthBy(bytes[lead]!) > bytes.length ? lead : bytes.length
}

function isContinuation(byte: number): boolean {
  return (byte & 0xc0) === 0x80
}

function lengthBy(lead: number): number {
  if (lead >= 0xf0) return 4
  if (lead >= 0xe0) return 3
  return lead >= 0xc0 ? 2 : 1
}
