/** Serves pages over their lines: answers go to the page that asked, events to all. */
import type { FromStore, ResponseType, StoreEvent, StoreRequest, ToStore } from '#contract/store'
import { packRows } from '#shared/entries/rows'
import { type ErrorRecord, errorKeyOf, TavrikError } from '#shared/errors/errors'
import type { Stop } from '../interfaces'
import { ReplacedStoreError } from '../storage/offline-database'
import { type FromLine, type MessageLine, pageLock, type ToLine } from './lines'
import { makeOpenTransactions } from './open-transactions'
import type { Store } from './store'

const responseTypes: Readonly<Record<string, ResponseType>> = {
  dispatchRequest: 'dispatchResponse',
  loadRequest: 'loadResponse',
  commandRequest: 'commandResponse',
  broadcastRequest: 'broadcastResponse',
}

export interface Endpoint {
  hear(line: MessageLine, message: unknown): void
  /** Whether a page is there to hear it. */
  emitEvent(event: StoreEvent): boolean
  end: Stop
}

/**
 * `onLeave`: a page is gone, and nobody speaks over its line any more. `onReplaced`: the device says that another store
 * writes to it.
 */
export function makeEndpoint(
  store: Pick<Store, 'answer' | 'getState'>,
  onLeave: (page: string) => void,
  onReplaced = () => {},
): Endpoint {
  const transactions = makeOpenTransactions(store)
  const lines = new Map<MessageLine, { page: string; watch: AbortController }>()
  /** What was asked over these may be answered only now, when nobody waits for it. */
  const left = new WeakSet<MessageLine>()
  const say = (line: MessageLine, message: FromLine) => {
    if (!left.has(line)) line.postMessage(message)
  }

  async function greet(line: MessageLine, page: string): Promise<void> {
    left.delete(line)
    lines.get(line)?.watch.abort()
    const watch = new AbortController()
    lines.set(line, { page, watch })
    // A page that comes again begins them anew.
    transactions.rollBack(page)
    navigator.locks?.request(pageLock(page), { signal: watch.signal }, () => leave(line)).catch(() => {})
    for (const event of await store.getState()) say(line, { sentByTavrikSDK: true, type: 'event', event })
  }

  function leave(line: MessageLine): void {
    const known = lines.get(line)
    if (!known) return
    // It may have said hello over two, and the other one is closed with it: whatever is said over that throws.
    for (const [each, { page, watch }] of lines) {
      if (page !== known.page) continue
      lines.delete(each)
      left.add(each)
      watch.abort()
    }
    transactions.rollBack(known.page)
    onLeave(known.page)
  }

  async function serve(line: MessageLine, request: ToStore): Promise<void> {
    const type = responseTypes[request.type] as ResponseType
    const reply = (answer: Pick<FromStore & { type: ResponseType }, 'result' | 'rows' | 'error'>) =>
      say(line, { sentByTavrikSDK: true, type, messageId: request.messageId, ...answer } as FromLine)
    try {
      // Some results can't leave the thread: that is a failure like any other.
      reply(inRows(request, await transactions.answer(request, lines.get(line)?.page)))
    } catch (error) {
      // The page asks the store that has taken over.
      if (error instanceof ReplacedStoreError) {
        onReplaced()
        return
      }
      const record = TavrikError.from(error).toRecord()
      const isForeign = error instanceof Error && !(error instanceof TavrikError)
      if (!isAbort(error) && !isOrdinary(request, record)) console.error(...nameOf(request), error)
      reply({ error: isForeign ? { ...record, name: error.name } : record })
    }
  }

  return {
    hear(line, message) {
      const { type } = (message ?? {}) as ToLine
      if (type === 'hello') void greet(line, (message as ToLine & { type: 'hello' }).page)
      else if (type === 'ping') say(line, { type: 'pong' })
      else if (type === 'disconnect') leave(line)
      else if (isRequest(message)) void serve(line, message)
    },
    emitEvent(event) {
      for (const line of lines.keys()) say(line, { sentByTavrikSDK: true, type: 'event', event })
      return lines.size > 0
    },
    end() {
      for (const [line, { watch }] of lines) {
        watch.abort()
        say(line, { type: 'gone' })
        left.add(line)
      }
      lines.clear()
    },
  }
}

/** Each entry has forty fields, most of them with a name of forty letters, and a thread copies them one by one. */
function inRows(request: ToStore, result: unknown): Pick<FromStore & { type: ResponseType }, 'result' | 'rows'> {
  const isOfEntries =
    request.type === 'loadRequest' &&
    request.resource === 'LIST_ENTRIES' &&
    ['load', 'loadAll'].includes(request.function)
  if (!request.takesRows || !isOfEntries || !Array.isArray(result)) return { result }
  const rows = packRows(result)
  // Where their fields differ from one to the next, each would bring all names again.
  return rows.length * 10 <= result.length ? { rows } : { result }
}

function isRequest(message: unknown): message is ToStore {
  const { sentByTavrikSDK, type, messageId } = (message ?? {}) as Partial<ToStore>
  if (sentByTavrikSDK !== true || !Object.hasOwn(responseTypes, String(type))) return false
  if (messageId === undefined || messageId === null)
    console.error(`Got ${String(type).replace('Request', '')} request without messageId.`)
  return messageId !== undefined && messageId !== null
}

/** Answers that callers count on: somebody has no part in a place, or a transaction has ended with its commit. */
function isOrdinary(request: StoreRequest, { code }: ErrorRecord): boolean {
  const key = errorKeyOf(code)
  if (request.type === 'loadRequest') return request.resource === 'ACCESS' && key === 'NOT_FOUND'
  return request.type === 'commandRequest' && request.function === 'rollbackTransaction' && key === 'BAD_REQUEST'
}

const isAbort = (error: unknown) => (error as Error | undefined)?.name === 'AbortError'

/** What was asked, and nothing of what it held: passwords and codes pass here too. */
function nameOf(request: StoreRequest): unknown[] {
  if (request.type === 'dispatchRequest')
    return ['Dispatch error', request.params?.action, request.params?.identifiers, request.params?.uuid]
  if (request.type === 'loadRequest') return ['Load error', request.resource, request.function, request.identifiers]
  return request.type === 'commandRequest'
    ? ['Command error', request.function]
    : ['broadcast error', request.resource, request.identifiers]
}
