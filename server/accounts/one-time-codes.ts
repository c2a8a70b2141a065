/** The six digits that an authenticator app shows, after RFC 6238: SHA-1, half a minute each. */
import { createHmac, randomFillSync } from 'node:crypto'

const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'
const stepLength = 30_000

/** Asking for few bytes takes as long as for many, and each new entry needs some. None is given out twice. */
const drawn = new Uint8Array(4096)
let taken = drawn.length
function drawBytes(length: number): Uint8Array {
  if (taken + length > drawn.length) {
    randomFillSync(drawn)
    taken = 0
  }
  taken += length
  return drawn.subarray(taken - length, taken)
}

/** A random text of the 32 letters and digits that are not mistaken for one another. */
export const randomBase32 = (length: number) => Array.from(drawBytes(length), byte => alphabet[byte % 32]).join('')

function bytesOf(base32: string): Buffer {
  const bits = Array.from(base32, letter => alphabet.indexOf(letter).toString(2).padStart(5, '0')).join('')
  return Buffer.from((bits.match(/.{8}/g) ?? []).map(byte => Number.parseInt(byte, 2)))
}

export function codeAt(secret: string, step: number): string {
  const counter = Buffer.alloc(8)
  counter.writeBigUInt64BE(BigInt(step))
  const digest = createHmac('sha1', bytesOf(secret)).update(counter).digest()
  const offset = (digest.at(-1) ?? 0) & 15
  return String((digest.readUInt32BE(offset) & 0x7fffffff) % 1_000_000).padStart(6, '0')
}

export const stepAt = (time: number) => Math.floor(time / stepLength)

/**
 * The step whose code was typed: the present one or a neighbour, for clocks that differ. It must lie behind the step
 * that was used last, so that nobody signs in with a code read over a shoulder.
 */
export function findStep(secret: string, code: string, time: number, lastStep: number): number | undefined {
  const now = stepAt(time)
  return [now - 1, now, now + 1].find(step => step > lastStep && codeAt(secret, step) === code.replace(/\s/g, ''))
}
