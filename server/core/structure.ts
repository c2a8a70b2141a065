/**
 * Looks at a message from outside before it is read: how deep it is, and how many values and different names it holds. A
 * few bytes can announce thousands of lists of thousands of values each, and reading makes room for what is announced.
 *
 * Always true: this takes two steps for each byte at most, and room for a few numbers a level and one a name.
 */
import { randomInt } from 'node:crypto'

/** MessagePack writes 100 levels: what is stored deeper than that could never be sent to anybody again. */
export const maxDepth = 64
/** 100,000 entries with a few values each. Reading so many takes a tenth of a second. */
const maxValues = 2_000_000

/**
 * Reading a name for the first time takes forty times as long as the next times, and half of that in an object that holds
 * thousands, such as one that names entries. So many of those are read in half a second.
 */
const maxNewNames = 220_000
const namesOfLarge = 1000
/** In bytes. Shorter messages can't hold as many. */
const maxUncounted = 500_000

class NameCount {
  readonly #known = new Set<number>()
  /** Of the object that is open on each level. */
  readonly #held: number[] = []
  #left = maxNewNames

  open(level: number): void {
    this.#held[level] = 0
  }
  /** False once there are too many. */
  take(bytes: Uint8Array, from: number, to: number, level: number): boolean {
    let hash = seed
    for (let place = from; place < to; place++) hash = Math.imul(hash ^ (bytes[place] as number), 0x01000193)
    const held = (this.#held[level] ?? 0) + 1
    this.#held[level] = held
    if (this.#known.has(hash)) return true
    this.#known.add(hash)
    this.#left -= held > namesOfLarge ? 1 : 2
    return this.#left >= 0
  }
}
/** So that nobody can choose names that pass for the same. */
const seed = randomInt(2 ** 32)
const countNames = ({ length }: Uint8Array) => (length > maxUncounted ? new NameCount() : undefined)

const quote = 0x22
const colon = 0x3a
const backslash = 0x5c
const comma = 0x2c
const isOpening = (byte: number) => byte === 0x5b || byte === 0x7b
const isClosing = (byte: number) => byte === 0x5d || byte === 0x7d

const isMap = (byte: number) => (byte & 0xf0) === 0x80 || byte === 0xde || byte === 0xdf

/** Whether JSON is shallow and small enough. It need not be correct. */
export function isWrittenSafely(body: Uint8Array): boolean {
  let [depth, values] = [0, 0]
  const names = countNames(body)
  let text = 0
  let textEnd = 0
  for (let place = 0; place < body.length; place++) {
    const byte = body[place] as number
    if (byte === quote) {
      text = place + 1
      for (place++; place < body.length && body[place] !== quote; place++) if (body[place] === backslash) place++
      textEnd = place
    } else if (byte === colon) {
      if (names?.take(body, text, textEnd, depth) === false) return false
    } else if (isOpening(byte)) {
      depth++
      values++
      names?.open(depth)
      if (depth > maxDepth) return false
    } else if (isClosing(byte)) depth--
    else if (byte === comma) values++
    if (values > maxValues) return false
  }
  return true
}

/** How many bytes tell the length of what follows: of bytes and texts, of extensions, and of lists and maps. */
const lengthOfLength = new Map([
  ...[0xc4, 0xc7, 0xd9].map(byte => [byte, 1] as const),
  ...[0xc5, 0xc8, 0xda, 0xdc, 0xde].map(byte => [byte, 2] as const),
  ...[0xc6, 0xc9, 0xdb, 0xdd, 0xdf].map(byte => [byte, 4] as const),
])
/** Numbers, and extensions of a fixed length with their type. */
const fixedSizes = [4, 8, 1, 2, 4, 8, 1, 2, 4, 8, 2, 3, 5, 9, 17]

/** What belongs to the value that begins here: the bytes behind its first one, and the values inside. */
function measure(view: DataView, place: number): { size: number; inner: number } {
  const byte = view.getUint8(place)
  if (byte < 0x80 || byte >= 0xe0) return { size: 0, inner: 0 }
  if (byte < 0x90) return { size: 0, inner: (byte & 15) * 2 }
  if (byte < 0xa0) return { size: 0, inner: byte & 15 }
  if (byte < 0xc0) return { size: byte & 31, inner: 0 }
  const width = lengthOfLength.get(byte)
  if (!width) return { size: fixedSizes[byte - 0xca] ?? 0, inner: 0 }
  let length = 0
  for (let next = 1; next <= width; next++) length = length * 256 + view.getUint8(place + next)
  if (byte >= 0xdc) return { size: width, inner: byte < 0xde ? length : length * 2 }
  const isExtension = byte >= 0xc7 && byte < 0xca
  return { size: width + Number(isExtension) + length, inner: 0 }
}

/** Whether these bytes are one whole value of MessagePack, and hold what they announce. */
export function isPackedSafely(bytes: Uint8Array, mostValues = maxValues): boolean {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  /** How many values are still to come on each level. */
  const open = [1]
  /** Names and values take turns in maps. */
  const areMaps = [false]
  const names = countNames(bytes)
  let place = 0
  let values = 0
  try {
    while (open.length) {
      if (open.at(-1) === 0) {
        open.pop()
        continue
      }
      const level = open.length
      const isName = areMaps[level - 1] && (open[level - 1] as number) % 2 === 0
      ;(open[level - 1] as number)--
      const { size, inner } = measure(view, place)
      if (isName && names?.take(bytes, place + 1, place + 1 + size, level) === false) return false
      areMaps[level] = isMap(view.getUint8(place))
      place += 1 + size
      values++
      // Each value takes a byte at least.
      if (place + inner > bytes.length || open.length > maxDepth + 1 || values > mostValues) return false
      if (!inner) continue
      open.push(inner)
      names?.open(level + 1)
    }
    return place === bytes.length
  } catch {
    // It ends in the middle of a value.
    return false
  }
}
