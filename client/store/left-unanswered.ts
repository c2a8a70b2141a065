/**
 * Changes that the store has not confirmed when their page goes. The store can go with it, and no database answers any
 * more: so they are written down in one step, and the next page of the same person makes them again. The store knows what
 * it has already.
 *
 * Always true: a transaction is kept whole or not at all, and no secret is written down. Where something can't be kept, the
 * browser asks before the page is left; where it did not, the next page says so.
 */
import { groupBy, omit, pick } from 'es-toolkit'
import { findAction } from '#contract/define'
import type { DispatchedAction, QueuedAction, StoreRequest } from '#contract/store'
import { takeSecrets } from '#sdk/actions/secrets'
import { fromBase64, toBase64 } from '#shared/documents/base64'
import { isGuestFrame } from '#shared/people/guest-frame'
import { createUUID } from '#shared/utils/random'
import { bytesOf } from './copy-files'

export type DispatchRequest = StoreRequest & { type: 'dispatchRequest' }
/** Changes that belong together. */
export interface UnansweredTransaction {
  type: 'transaction'
  isDivisible?: boolean
  /** Nothing more will come. */
  isWhole: boolean
  requests: DispatchRequest[]
}
type Unanswered = StoreRequest | UnansweredTransaction
/** `lost`: it could not be kept. */
type Left = Unanswered | { type: 'lost' }

/** Each person has a record a page; that of guests has no uuid. */
const prefixOf = (userUuid: string) => `tavrik-unanswered ${userUuid} `
const bytesMark = 'tavrik-bytes'
/** In letters. A browser keeps about five million for all pages of a host. */
const maxLength = 2_000_000

const requestsOf = (change: Unanswered): readonly StoreRequest[] =>
  change.type === 'transaction' ? change.requests : [change]

function authorOf(change: Unanswered): string {
  const [request] = requestsOf(change)
  const { userUuid } = (request?.type === 'commandRequest' ? request.params : request) as { userUuid?: string }
  return userUuid ?? ''
}

/** An action that this page does not know could have some. */
function hasSecrets(request: StoreRequest): boolean {
  if (request.type !== 'dispatchRequest') return false
  return !findAction(request.params.action) || takeSecrets(request.params).secrets !== undefined
}

/** Nobody waits for its answer any more, or shows a failure. */
function withoutCaller<Request extends StoreRequest>(request: Request): Request {
  if (request.type !== 'dispatchRequest') return request
  const params = omit(request.params, ['waitForServerResponse', 'manualErrorHandling']) as DispatchedAction
  return { ...request, params }
}

/** Throws for a file that is too large, or still being read. */
function packBytes(_key: string, value: unknown): unknown {
  if (value instanceof Uint8Array) return { [bytesMark]: toBase64(value) }
  if (!(value instanceof File)) return value
  const bytes = bytesOf(value)
  if (!bytes) throw new RangeError('This file can only be kept by the store')
  return { [bytesMark]: toBase64(bytes), name: value.name, type: value.type, lastModified: value.lastModified }
}
function unpackBytes(_key: string, value: unknown): unknown {
  if (typeof value !== 'object' || value === null || !(bytesMark in value)) return value
  const { [bytesMark]: text, name, ...about } = value as { [bytesMark]: string; name?: string }
  const bytes = fromBase64(text) as Uint8Array<ArrayBuffer>
  return name === undefined ? bytes : new File([bytes], name, about)
}

/** Nothing for what can't be kept. */
function write(change: Unanswered): string | undefined {
  if (requestsOf(change).some(hasSecrets) || (change.type === 'transaction' && !change.isWhole)) return undefined
  const left =
    change.type === 'transaction'
      ? { ...pick(change, ['type', 'isDivisible', 'isWhole']), requests: change.requests.map(withoutCaller) }
      : withoutCaller(change)
  try {
    const text = JSON.stringify(left, packBytes)
    return text.length > maxLength ? undefined : text
  } catch {
    return undefined
  }
}
const loss = JSON.stringify({ type: 'lost' } satisfies Left)

export function followUnanswered() {
  const page = createUUID()
  const unanswered = new Set<Unanswered>()
  let written: readonly string[] = []
  /** The queue on this device has or had them. What it has lost since was sent, refused or dropped. */
  const stored = new WeakSet<StoreRequest>()
  const find = () => [...unanswered].filter(change => !requestsOf(change).every(request => stored.has(request)))

  /** In place of what this page has left before. */
  function leave(changes: readonly Unanswered[]): void {
    if (isGuestFrame() || (!changes.length && !written.length)) return
    try {
      for (const key of written) localStorage.removeItem(key)
      const byAuthor = Object.entries(groupBy(changes, authorOf))
      written = byAuthor.map(([userUuid]) => prefixOf(userUuid) + page)
      for (const [userUuid, own] of byAuthor) {
        const keep = (notes: readonly string[]) => localStorage.setItem(prefixOf(userUuid) + page, `[${notes.join()}]`)
        try {
          keep(own.map(change => write(change) ?? loss))
        } catch {
          // There is no room for all of it.
          keep([loss])
        }
      }
    } catch (error) {
      console.error('What was not saved yet could not be written down', error)
    }
  }

  // Phones end hidden pages without a word, and what is saved while a page goes is there when that is hidden at last.
  for (const type of ['pagehide', 'visibilitychange'])
    globalThis.addEventListener?.(type, () => leave(type === 'pagehide' || document.hidden ? find() : []))
  globalThis.addEventListener?.('beforeunload', event => {
    if (find().some(change => write(change) === undefined)) event.preventDefault()
  })

  return {
    noteQueue(queue: readonly QueuedAction[]): void {
      if (!unanswered.size) return
      const isKept = ({ committed, transactionId, dependentOnTransactionId }: QueuedAction) =>
        committed || !(transactionId ?? dependentOnTransactionId)
      const kept = new Set(queue.filter(isKept).map(({ uuid }) => uuid))
      for (const request of [...unanswered].flatMap(requestsOf))
        if (request.type === 'dispatchRequest' && kept.has(request.params.uuid)) stored.add(request)
    },
    add: (change: Unanswered) => void unanswered.add(change),
    delete(change: Unanswered): void {
      unanswered.delete(change)
      if (written.length) leave(find())
    },
    /** What pages before this one have left of this person, or of a guest. It is this page's from now on. */
    take(userUuid = ''): Left[] {
      if (isGuestFrame()) return []
      try {
        const keys = Object.keys(localStorage).filter(
          key => key.startsWith(prefixOf(userUuid)) && !written.includes(key),
        )
        return keys.flatMap((key): Left[] => {
          const left = localStorage.getItem(key) ?? '[]'
          localStorage.removeItem(key)
          return JSON.parse(left, unpackBytes)
        })
      } catch {
        // This browser was told to keep nothing.
        return []
      }
    },
  }
}
export type UnansweredChanges = ReturnType<typeof followUnanswered>
