/** How much of a page of 500 blocks is rendered again when one of them is saved, in a notebook of 10,000. */
import { chunk } from 'es-toolkit'
import type { NewEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import { toValue } from '#shared/entries/rules'
import { findNotebookElements, notebookKeysOf } from '#shared/notebook/fields'
import { createUUID } from '#shared/utils/random'
import { readElements } from '../server/elements/elements'
import { openCallCounts } from './calls'
import { type Figure, median } from './measure'
import { isIdle, openApp, until } from './reads/app'

const pages = 20
/**
 * With the page itself that makes 500, and 20 pages make 10,000.
 */
const blocksPerPage = 499

export default async function outline(): Promise<Figure[]> {
  const app = await openApp()
  const { act, runtime, port } = app
  await act('INSTALL_APP', {}, { appType: 'quillbrook' })
  const { id } = (await act('CREATE_WORKSPACE', {}, { name: 'Ideas', resourceType: 'notebook' })) as Workspace
  // The list of notes comes with the workspace, so its id is looked up instead of being returned
  // by an action.
  const row = runtime.database.prepare("SELECT id FROM lists WHERE workspaceId = ? AND resourceType = 'notesList'")
  const listId = (row.get(id as number) as { id: number }).id
  const elements = findNotebookElements(readElements(runtime.database, listId))
  const keys = notebookKeysOf(elements)
  const listElementUuid = elements.subentriesElement?.uuid as string
  let first = ''
  for (let page = 0; page < pages; page++) {
    const uuid = createUUID()
    // Keeps the uuid of the first page alone, which the browser opens later.
    first ||= uuid
    await act(
      'CREATE_LIST_ENTRY',
      { listId, uuid },
      { ...toValue(keys.text, `Page ${page}`), ...toValue(keys.connected, true) },
    )
    // Every fifth block is at depth 1 and the four after it at depth 2, so blocks 0 and 5 have the
    // same depth.
    const blocks = Array.from({ length: blocksPerPage }, (_, place) => ({
      targetDepth: 1 + (place % 5 ? 1 : 0),
      entry: { uuid: createUUID(), ...toValue(keys.text, `Block ${place} of page ${page}`) } as NewEntry,
    }))
    for (const subentryWrappers of chunk(blocks, 500))
      await act(
        'CREATE_SUBENTRIES_BULK',
        { listId, uuid },
        { subentryWrappers: subentryWrappers as never, listElementUuid },
      )
  }
  // Changes nothing; it is sent for the list it returns, whose `shortId` the address needs.
  const list = (await act('UPDATE_LIST', { id: listId }, {})) as List
  const figures = await app.visit(async browser => {
    const address = `http://quillbrook.localhost:${port}/`
    await browser.context().addCookies([{ name: 'access_token', value: app.token, url: address }])
    await browser.goto(`${address}c/${list.shortId}/notes/i/${first}`)
    const block = browser.locator('.tavrik-outline-view__row__text', { hasText: 'Block 5 of page 0' })
    await until(() => block.isVisible())
    await until(() => isIdle(browser))
    const devtools = await browser.context().newCDPSession(browser)
    // Counts the time that the thread really works, so the pauses below do not add to it.
    await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
    // The metric is a running total in seconds. It is turned into milliseconds here, and a run is
    // the difference of two readings.
    const busyTime = async () =>
      ((await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')?.value ??
        0) * 1000
    // Before the calls are counted, which slows the page down.
    const times: number[] = []
    await block.click()
    // Each Enter adds a block and leaves the cursor in it, so the next run goes on from there. The
    // pause lets the work that follows fall into the same run.
    for (let run = 0; run < 9; run++) {
      const before = await busyTime()
      await browser.keyboard.press('End')
      await browser.keyboard.press('Enter')
      await browser.waitForTimeout(500)
      times.push((await busyTime()) - before)
    }
    // Back to a block that is already there, with a change that is to be saved.
    await block.click()
    await browser.keyboard.type('x')
    const takeCalls = await openCallCounts(devtools, 'tavrik-outline-view__dot')
    await browser.waitForTimeout(2000)
    // This result is dropped, as it holds what typing set off. The one that counts is taken after
    // Escape.
    await takeCalls()
    await browser.keyboard.press('Escape')
    // An empty queue shows that the change has been sent; the three seconds after it leave time
    // for what the answer renders.
    await until(() => browser.evaluate(() => tavrik.isQueueEmpty()))
    await browser.waitForTimeout(3000)
    const rendered = await takeCalls()
    // The saved block itself has to be rendered, so zero would be a failed measurement that looks
    // like a perfect one.
    if (!rendered) throw new Error('No row was rendered, so the wrong function was watched')
    return { rendered, time: median(times) }
  })
  await app.close()
  return [
    { name: 'rows-rendered', value: figures.rendered, note: 'when one block of 500 is saved, in a notebook of 10,000' },
    {
      name: 'new-block',
      value: figures.time,
      note: 'milliseconds of the page for Enter, and all that follows from it',
    },
  ]
}
