/** Bytes as text, for where only JSON travels. */

/** What Node.js alone has: the functions of browsers take it fifty times as long, half a second for a large document. */
interface NativeBytes {
  from(bytes: ArrayBufferLike, offset: number, length: number): { toString(encoding: 'base64'): string }
  from(text: string, encoding: 'base64'): Uint8Array
}
const native = (globalThis as { Buffer?: NativeBytes }).Buffer

/** More do not fit into the arguments of one call. */
const piece = 8192

export function toBase64(bytes: Uint8Array): string {
  if (native) return native.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64')
  let text = ''
  for (let at = 0; at < bytes.length; at += piece)
    text += Reflect.apply(String.fromCharCode, null, bytes.subarray(at, at + piece))
  return btoa(text)
}

/** Throws for a text that is none. */
export function fromBase64(text: string): Uint8Array {
  if (native) {
    if (!/^[A-Za-z\d+/\s]*(?:=\s*){0,2}$/.test(text)) throw new RangeError('This is no base64')
    return new Uint8Array(native.from(text, 'base64'))
  }
  const letters = atob(text)
  const bytes = new Uint8Array(letters.length)
  for (let at = 0; at < bytes.length; at++) bytes[at] = letters.charCodeAt(at)
  return bytes
}
