/** What the next page of a long list costs, and how soon a page shows what somebody else has changed in it. */
import { setTimeout as sleep } from 'node:timers/promises'
import { encode } from '@msgpack/msgpack'
import { isEqual } from 'es-toolkit'
import type { Page } from 'playwright'
import { socketPath } from '#contract/socket'
import { toValue } from '#shared/entries/rules'
import { makeList } from '../lists'
import { type Figure, median } from '../measure'
import { isIdle, keepOffline, openApp, until } from './app'

type App = Awaited<ReturnType<typeof openApp>>

/**
 * Makes a list and keeps with it the one question that is put to both the store and the server.
 * The filter is negated: it keeps the entries whose title does not contain "invoice", sorted by
 * title.
 */
async function addList({ runtime, token, port }: App, count: number) {
  const { listId, key, uuids, title } = await makeList(runtime, [token], count)
  const question = {
    filter: { AND: { TERMS: [{ elementId: title?.id, modus: 'contains', text: 'invoice', negated: true }] } },
    orderBy: [{ elementId: title?.id, direction: 'asc' }],
  }
  // Shared by all measurements on this list, so no entry is changed twice. It is raised before the
  // title is built: the first change gives `uuids[0]` the title "Aa 998", the next gives
  // `uuids[1]` "Aa 997". Falling numbers put each new title before the earlier ones, as long as
  // they keep three digits.
  let changes = 0
  return {
    listId,
    question,
    /** Another entry each time, and a title that stands before all others. */
    nextChange: () => ({ uuid: uuids[changes++] as string, values: toValue(key, `Aa ${999 - changes}`) }),
    // Asks the server for the same stretch of the list and compares the uuids in their order, so a
    // wrong sequence fails as well as a wrong entry.
    async checkAgainstServer(shown: string[], skip: number): Promise<void> {
      const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
      const body = JSON.stringify({ ...question, skip, limit: shown.length })
      const answer = await fetch(`http://localhost:${port}/api/v1/lists/${listId}/entries/filter`, {
        method: 'POST',
        headers,
        body,
      })
      const expected = ((await answer.json()) as { uuid: string }[]).map(({ uuid }) => uuid)
      // An empty page is refused first, since two empty answers would agree without showing
      // anything.
      if (!shown.length || !isEqual(shown, expected)) throw new Error('Store and server do not give the same entries')
    },
  }
}
type List = Awaited<ReturnType<typeof addList>>

/** Reading the list from the disk counts to neither side. */
async function timePages(page: Page, list: List): Promise<[second: number, first: number]> {
  await until(() => isIdle(page))
  // The function runs inside the page and can't reach variables of this file, so the list, the
  // question and the change are handed over as its argument.
  const { first, second, shown } = await page.evaluate(
    async ({ listId, question, uuid, values }) => {
      const entries = tavrik.entries({ listId })
      async function time(skip: number) {
        const began = performance.now()
        const loaded = await entries.load({ ...question, skip, limit: 100 })
        return { took: performance.now() - began, shown: loaded.map(entry => entry.uuid) }
      }
      await entries.loadViaUUID({ uuids: [uuid] })
      const first = await time(0)
      // The change lies between the two timed loads and is awaited up to the server's response.
      // The second load therefore meets a list that has just changed, and the server can be asked
      // for the same state afterwards.
      await tavrik.dispatch(tavrik.entry({ listId, uuid }).update(values), { waitForServerResponse: true })
      const { took, shown } = await time(100)
      return { first: first.took, second: took, shown }
    },
    { listId: list.listId, question: list.question, ...list.nextChange() },
  )
  await list.checkAgainstServer(shown, 100)
  // The second page comes first in the pair, because `toFigure` divides the first number by the
  // second.
  return [second, first]
}

/**
 * The store's socket lies in another thread. The page has one of its own, which hears the same message at the same
 * moment.
 */
async function timeLiveChange(app: App, page: Page, list: List): Promise<number> {
  const { listId, question } = list
  const { uuid, values } = list.nextChange()
  // Spread into plain numbers for the way into the page, where they become a `Uint8Array` again
  // before they are sent.
  const joining = [...encode({ messagetype: 'joinRoomsForMe', accessToken: app.token })]
  const watching = await page.evaluateHandle(
    async ({ listId, question, uuid, joining, address }) => {
      const entries = tavrik.entries({ listId })
      const rows = document.body.appendChild(document.createElement('ol'))
      async function show(): Promise<string[]> {
        const loaded = await entries.load({ ...question, limit: 60 })
        rows.replaceChildren(
          ...loaded.map(({ displayString }) =>
            Object.assign(document.createElement('li'), { textContent: displayString }),
          ),
        )
        return loaded.map(entry => entry.uuid)
      }
      await show()
      const socket = Object.assign(new WebSocket(address), { binaryType: 'arraybuffer' })
      await new Promise(resolve => socket.addEventListener('open', resolve))
      socket.send(new Uint8Array(joining))
      // Event time stamps and `performance.now()` count from the same origin in a page, so they
      // can be subtracted. Only the first message that mentions "entries" counts, as a promise
      // settles once.
      const heard = new Promise<number>(resolve =>
        socket.addEventListener(
          'message',
          ({ data, timeStamp }) => new TextDecoder().decode(data).includes('entries') && resolve(timeStamp),
        ),
      )
      const result = new Promise<{ took: number; shown: string[] }>(resolve => {
        const stop = entries.subscribe(async () => {
          const shown = await show()
          const shownAt = performance.now()
          // The new title sorts before all others, so the changed entry must stand at the top.
          // Until it does, the subscription goes on listening.
          if (shown[0] !== uuid) return
          // `shownAt` was taken before this await, so waiting for the page's own socket adds
          // nothing to the time.
          resolve({ took: shownAt - (await heard), shown })
          stop()
          socket.close()
          rows.remove()
        })
      })
      // Wrapped in an object, because a bare promise would be awaited by `evaluateHandle`, and the
      // change that settles it is made only after that call has returned.
      return { result }
    },
    { listId, question, uuid, joining, address: `ws://localhost:${app.port}${socketPath}?appType=base` },
  )
  // One change, not a burst: those are slowed down on purpose.
  await sleep(1200)
  // Made directly in the server's runtime and not through the page, which has to learn of it like
  // anybody else's change.
  await app.act('UPDATE_LIST_ENTRY', { listId, uuid }, values)
  const { took, shown } = await watching.evaluate(({ result }) => result)
  await list.checkAgainstServer(shown, 0)
  return took
}

/**
 * Both medians are taken separately, so they may come from different runs: [12, 4], [9, 3] and
 * [10, 5] give 10 / 4 = 2.5.
 */
function toFigure(name: string, times: readonly [number, number][]): Figure {
  const one = median(times.map(([time]) => time))
  const other = median(times.map(([, time]) => time))
  return { name, value: one / other, note: `${one.toFixed(1)} ms against ${other.toFixed(1)} ms` }
}

export async function measureLongList(): Promise<Figure[]> {
  const app = await openApp()
  const long = await addList(app, 100_000)
  const short = await addList(app, 1000)
  await app.visit(page => keepOffline(page, [long.listId, short.listId]))

  const pages: [number, number][] = []
  // A browser of its own for each run, so that no run finds in memory what an earlier one has
  // loaded.
  for (let run = 0; run < 5; run++) pages.push(await app.visit(page => timePages(page, long)))
  const changes: [number, number][] = []
  await app.visit(async page => {
    await until(() => isIdle(page))
    // Here all runs share one page. Six are made because the first is dropped below, which leaves
    // five.
    for (let run = 0; run < 6; run++)
      changes.push([await timeLiveChange(app, page, long), await timeLiveChange(app, page, short)])
  })
  await app.close()
  // With the first change the browser meets the code for the first time, and only one of the two lists would pay for
  // that.
  return [toFigure('page-of-100000', pages), toFigure('live-100000', changes.slice(1))]
}
