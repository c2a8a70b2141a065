/**
 * Counts over the whole platform, in a thread of its own: they go through all that is there, and neither a request nor
 * whoever reads a long list may wait behind them. The thread ends when nobody has asked for a minute.
 */
import type { Written } from '../core/formats'
import { heldLists } from '../entries/held-lists'
import { type ReadRequest, readReply, startThread } from '../queries/reader'
import type { RouteCall } from '../routes'
import { defineService } from '../service'
import { aboutPlatform, type FigureCall } from './figures'

/** In milliseconds. */
const rest = 60_000

const counter = defineService(({ database, own }) => {
  const file = database.location()
  if (!file) return undefined
  let running: ReturnType<typeof startThread> | undefined
  let waiting = 0
  let resting: NodeJS.Timeout | undefined

  function end(): Promise<void> | undefined {
    clearTimeout(resting)
    const ending = running
    running = undefined
    ending?.say({ type: 'end' })
    return ending?.ended
  }
  own(end)

  return {
    async ask(asked: ReadRequest & Pick<FigureCall, 'now' | 'hotTableCount'>): Promise<Written> {
      clearTimeout(resting)
      waiting++
      try {
        if (!running) {
          const started = startThread(file, () => {
            if (running === started) running = undefined
          })
          running = started
        }
        return readReply(await running.ask(asked))
      } finally {
        if (--waiting === 0) {
          resting = setTimeout(end, rest)
          resting.unref()
        }
      }
    },
  }
})

/** The answer to any of the requests that `figures.ts` names. */
export async function count(call: RouteCall): Promise<unknown> {
  const { name, runtime, database, caller, user, path, query, body, request } = call
  const isAskedForLists = 'includeHotTableCount' in query && query.includeHotTableCount
  const hotTableCount = isAskedForLists ? heldLists(database).count : null
  const now = new Date().toISOString()
  const question = { caller, user, path, query, body, appType: '', now, hotTableCount }
  const thread = counter(runtime)
  if (thread) return thread.ask({ ...question, name, accept: request.headers.get('accept') ?? undefined })
  return (aboutPlatform as Record<string, (question: object) => unknown>)[name]?.({ ...question, database })
}
