/** In lower-case hexadecimal digits; off the event loop, since files have up to 100 MiB. */
export async function sha256(bytes: Buffer): Promise<string> {
  return Buffer.from(await crypto.subtle.digest('SHA-256', bytes as Buffer<ArrayBuffer>)).toString('hex')
}
