/**
 * Who has a document open, and where their caret is: passed on, and kept nowhere. An editor tells of all that it knows
 * of; only what somebody says of themselves is let through, or whoever loses their connection would take everybody's
 * caret away.
 */
import { defineService } from '../service'

/** The state of one open editor: JSON, and null when it was closed. `bytes` is all of it as it came. */
interface PresenceMessage {
  clientId: number
  state: { user?: { id?: unknown; name?: unknown; color?: unknown }; cursor?: unknown } | null
  bytes: Uint8Array
}

/** Of more open editors the longest silent are forgotten. */
const maxKnown = 10_000
/** So that their number is one byte. Nobody has more windows. */
const maxTold = 127

/**
 * A count; then for each its id, its clock and its state after the length of that. Numbers come seven bits a byte, the
 * lowest first.
 */
function readAll(update: Uint8Array): PresenceMessage[] {
  let at = 0
  function readNumber(): number {
    for (let number = 0, weight = 1; at < update.length; weight *= 128) {
      const byte = update[at++] as number
      number += (byte % 128) * weight
      if (byte < 128) return number
    }
    throw new Error('It ends too early')
  }
  const all: PresenceMessage[] = []
  for (let left = readNumber(); left > 0; left--) {
    const from = at
    const [clientId, , length] = [readNumber(), readNumber(), readNumber()]
    const state = JSON.parse(new TextDecoder().decode(update.subarray(at, at + length)))
    at += length
    if (at > update.length) throw new Error('It ends too early')
    all.push({ clientId, state, bytes: update.subarray(from, at) })
  }
  return all
}

type Fields = Record<string, unknown>
const isObject = (value: unknown): value is Fields => typeof value === 'object' && value !== null
const isCount = (value: unknown) => Number.isSafeInteger(value) && Number(value) >= 0
const isShort = (value: unknown) => typeof value === 'string' && value.length <= 1000

/** Behind a letter, or at the start of the text. */
const isPlace = (place: unknown): boolean =>
  place === null || (isObject(place) && isCount(place.client) && isCount(place.clock))
/** Whoever only reads can send this too, and over any other every open editor would stop taking letters. */
const isReadable = ({ user, cursor }: NonNullable<PresenceMessage['state']>): boolean =>
  isShort(user?.name) &&
  isShort(user?.color) &&
  (!cursor || (isObject(cursor) && isPlace(cursor.anchor) && isPlace(cursor.head)))

export const presence = defineService(() => {
  const owners = new Map<string, number>()

  function isOwn(userId: number, workspaceId: number, { clientId, state }: PresenceMessage): boolean {
    const key = `${workspaceId} ${clientId}`
    const owner = owners.get(key)
    if (state === null) return owner === userId
    if (state.user?.id !== userId || (owner ?? userId) !== userId || !isReadable(state)) return false
    owners.delete(key)
    owners.set(key, userId)
    if (owners.size > maxKnown) owners.delete(owners.keys().next().value as string)
    return true
  }

  return {
    /** What this person says of their own editors, if anything. Throws for what can't be read. */
    findOwn(userId: number, workspaceId: number, update: Uint8Array): Uint8Array | undefined {
      const own = readAll(update)
        .filter(told => isOwn(userId, workspaceId, told))
        .slice(0, maxTold)
      return own.length ? Buffer.concat([Uint8Array.of(own.length), ...own.map(({ bytes }) => bytes)]) : undefined
    },
  }
})
