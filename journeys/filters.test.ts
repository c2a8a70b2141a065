/** Filters as people build them, for fields of every type. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import type { List } from '#contract/lists'
import { openApp } from './testing'

/**
 * Takes the last match in the document, which matters where the page and an open dialog have
 * buttons of the same name.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).last().click()
/** The names of entries are followed by what they hold, which may name others. */
const pick = (page: Page, name: string) =>
  page
    .getByRole('dialog')
    .last()
    .getByRole('option', { name: new RegExp(`^${name}`) })
    .first()
    .click()
/**
 * Gives back a function and does nothing yet; the test calls it once the term for the field is on
 * the screen.
 */
const write = (words: string) => (page: Page) => page.locator('.tavrik-term').getByRole('textbox').fill(words)
/**
 * Presses the opener once and then picks the options in the order given, each in the dialog that
 * is last at that moment.
 */
const choose =
  (opener: string | RegExp, ...options: string[]) =>
  async (page: Page) => {
    await press(page, opener)
    for (const option of options) await pick(page, option)
  }

/** By the name of the field: how its value is chosen, and how many of the tasks it leaves. */
const terms: Record<string, [setValue: (page: Page) => Promise<unknown>, count: number]> = {
  Title: [write('wordmark'), 2],
  Status: [page => press(page, 'In progress'), 3],
  'Assigned to': [choose('Person', 'Amira'), 4],
  // What is due today would be another one after midnight.
  Due: [choose('Any time', 'Empty'), 3],
  Budget: [write('500'), 4],
  Approved: [async () => {}, 15],
  Supplier: [choose('Entry', 'Fold & Sons'), 2],
  Link: [write('example'), 1],
  Notes: [write('client'), 1],
  Files: [write('png'), 1],
  Subtasks: [choose('Below an entry', 'Brand guide'), 4],
  'Waits for': [choose('Entry', 'Wordmark, round'), 2],
}

test('a filter for any field shows the same entries at once, from the server, and after a reload without a connection', async () => {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-filters-'))
  onTestFinished(() => rmSync(data, { recursive: true }))
  const app = await openApp({ data })
  const ask = app.signIn()
  const [workspace] = await ask('GET users/me/workspacesWithLists')
  const { id, shortId } = (workspace?.lists ?? [])[0] as List
  const list = { listAllId: id }
  // The service worker is what can answer the reload at the end, when there is no connection.
  const page = await app.visit(`/c/${shortId}`, { withServiceWorker: true })
  const title = (await ask('GET lists/:listAllId/elements', list)).find(({ isPrimary }) => isPrimary)
  const cells = page
    .locator(`[entry-uuid][data-column="${title?.uuid}"] .tavrik-table-view__title`)
    .filter({ visible: true })
  // Cells without text are dropped and the rest sorted, so the order on the screen does not count,
  // but a title shown twice does.
  const readTitles = async () => (await cells.allTextContents()).filter(Boolean).sort()
  const filterButton = page.getByRole('button', { name: /^Filter/ })
  async function close(): Promise<void> {
    await page.keyboard.press('Escape')
    await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  }
  await page.getByText('Shelf audit').waitFor()

  // Filled with the titles the server finds for each field, and used again without a connection,
  // when the server can't be asked.
  const expected: Record<string, string[]> = {}
  for (const [field, [setValue, count]] of Object.entries(terms)) {
    await filterButton.click()
    // In the first round nothing has been saved and the tab is not needed. From the second on, a
    // new filter has to be asked for.
    if (Object.keys(expected).length) await page.getByRole('tab', { name: 'New' }).click()
    await press(page, 'Add term')
    await pick(page, field)
    await setValue(page)
    await press(page, 'Save filter')
    await page.getByLabel('Name', { exact: true }).fill(`By ${field}`)
    await press(page, 'Save')
    await page.getByRole('dialog').getByText(`By ${field}`).waitFor()
    await close()
    const findSaved = async () =>
      (await ask('GET users/me/lists/:listAllId/filters', list)).find(({ name }) => name === `By ${field}`)
    await expect.poll(findSaved).toBeDefined()
    // The tree is taken as it was stored and sent back for the server to apply, so both sides work
    // from the same filter.
    const filter = (await findSaved())?.filterTree
    const found = (await ask('POST lists/:listAllId/entries/filter', { filter }, list)).map(
      ({ displayString }) => displayString as string,
    )
    // The fixed number keeps the comparison below from passing when page and server agree on a
    // wrong result, such as all entries.
    expect(found.length, field).toBe(count)
    expected[field] = found.sort()
    await expect.poll(readTitles, { message: field }).toEqual(expected[field])
  }

  // Resolves once a worker is active. Going offline before that could leave the reload with
  // nothing to load from.
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.context().setOffline(true)
  await page.reload()
  for (const [field, titles] of Object.entries(expected)) {
    await filterButton.click()
    await page.getByRole('tab', { name: 'Saved' }).click()
    // Tied to the start of the name alone, as the button may hold more text. The field names go
    // into the pattern unescaped, which works because none has a character with a special meaning
    // there.
    await press(page, new RegExp(`^By ${field}`))
    await close()
    await expect.poll(readTitles, { message: field }).toEqual(titles)
  }
})
