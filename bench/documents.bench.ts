/** What one keystroke costs in a long document, and what is sent for it. */
import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import type { IncomingMessage } from 'node:http'
import type { Page } from 'playwright'
import { toBase64 } from '#shared/documents/base64'
import { openText } from '#shared/documents/testing'
import { createUUID } from '#shared/utils/random'
import { readContent } from '../server/documents/documents'
import { type Figure, median } from './measure'
import { isIdle, openApp, until } from './reads/app'

/**
 * Key presses in one timing. Each timing is the median of this many.
 */
const keys = 30
const paragraph = 'What was said in this meeting, and by whom, so that those who were away can follow. '

export default async function documents(): Promise<Figure[]> {
  const app = await openApp()
  async function makeDocument(paragraphs: number) {
    const uuid = createUUID()
    const workspace = { uuid, name: `${paragraphs} paragraphs`, resourceType: 'document' }
    const workspaceId = ((await app.act('CREATE_WORKSPACE', {}, workspace)) as { id: number }).id
    const text = openText()
    // The change hands back the update that holds what was done inside it, so the whole document
    // is saved in one go and later presses yield just their own small updates.
    const whole = text.change(() => {
      for (let count = 0; count < paragraphs; count++) text.addLine(paragraph)
    })
    const save = (update: Uint8Array) => app.act('UPDATE_DOCUMENT', { workspaceId }, { update: toBase64(update) })
    await save(whole)
    const middle = text.lines()[paragraphs / 2]
    /** In the middle, as a writer goes on there. */
    const press = () => text.change(() => middle?.insert(paragraph.length, 'x'))
    return { workspaceId, text, press, save }
  }
  type Document = Awaited<ReturnType<typeof makeDocument>>
  const long = await makeDocument(5000)
  const short = await makeDocument(10)

  /** Milliseconds for one of some, each taken by itself. */
  async function timeServer({ press, save }: Document): Promise<number> {
    const times: number[] = []
    for (let key = 0; key < keys; key++) {
      const update = press()
      // The clock starts after the press, so that making the update in this process is not
      // counted, just saving it.
      const began = performance.now()
      await save(update)
      times.push(performance.now() - began)
    }
    return median(times)
  }
  /** Until the store has kept it on the device. It goes to the server right after. */
  async function timeStore(page: Page, { workspaceId, press }: Document): Promise<number> {
    // The presses are made beforehand, in order, as each builds on the text left by the one
    // before. They cross into the page as plain arrays of numbers and become bytes again there.
    const updates = Array.from({ length: keys }, () => [...press()])
    const times = await page.evaluate(
      async ({ workspaceId, updates }) => {
        const times: number[] = []
        for (const update of updates) {
          const began = performance.now()
          await tavrik.updateDocument({ workspaceId, update: Uint8Array.from(update) })
          times.push(performance.now() - began)
          // The pause lies outside the timed span and keeps the updates apart, as with somebody
          // typing.
          await new Promise(resolve => setTimeout(resolve, 50))
        }
        return times
      },
      { workspaceId, updates },
    )
    return median(times)
  }
  // Long and short take turns over five runs, so that a machine that slows down meanwhile affects
  // both. The medians are taken separately and come back with the long document first.
  async function compare(measure: (document: Document) => Promise<number>): Promise<[number, number]> {
    const times: [number, number][] = []
    for (let run = 0; run < 5; run++) times.push([await measure(long), await measure(short)])
    return [median(times.map(([time]) => time)), median(times.map(([, time]) => time))]
  }

  const bodies: number[] = []
  const note = (message: unknown) => {
    const { url, method, headers } = (message as { request: IncomingMessage }).request
    // Only what is sent for the long document counts. Its length is read from the header, so the
    // body is left untouched for the server.
    if (method === 'PUT' && url?.includes(`/documents/${long.workspaceId}`))
      bodies.push(Number(headers['content-length']))
  }
  const server = await compare(timeServer)
  // Subscribed after the server has been timed and before the page opens, so the sizes belong to
  // the requests of the visit.
  subscribe('http.server.request.start', note)
  const store = await app.visit(async page => {
    await until(() => isIdle(page))
    // Both documents are fetched before the first timed update, so that loading them does not fall
    // into a measurement.
    for (const { workspaceId } of [long, short])
      await page.evaluate(workspaceId => tavrik.getDocument({ workspaceId }), workspaceId)
    const times = await compare(document => timeStore(page, document))
    const isSaved = ({ workspaceId, text }: Document) =>
      openText(readContent(app.runtime.database, workspaceId)).getText() === text.getText()
    // The local texts hold every press, so equal texts on the server mean that nothing is still on
    // its way. Leaving earlier would lose requests from the sizes.
    await until(() => isSaved(long) && isSaved(short))
    return times
  })
  unsubscribe('http.server.request.start', note)
  await app.close()
  const tell = ([many, few]: [number, number]) => `${many.toFixed(2)} ms against ${few.toFixed(2)} ms`
  // The first figure is the larger of two ratios: with a store at 3 ms against 2 and a server at 4
  // ms against 2, it is 2.
  return [
    {
      name: 'key-5000',
      value: Math.max(...[store, server].map(([many, few]) => many / few)),
      note: `the worse of store (${tell(store)}) and server (${tell(server)})`,
    },
    { name: 'key-bytes', value: median(bodies), note: `${bodies.length} requests` },
  ]
}
