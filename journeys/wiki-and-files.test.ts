/** A list as a wiki, and its files as a gallery. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openApp } from './testing'

async function openSample() {
  const data = await mkdtemp(join(tmpdir(), 'tavrik-wiki-'))
  onTestFinished(() => rm(data, { recursive: true }))
  const app = await openApp({ data })
  return { app, mara: await app.visit('/', { viewport: { width: 1600, height: 900 } }) }
}

test('what is written on a page outlasts Back and a refused save, and links lead from page to page', {
  timeout: 300_000,
}, async () => {
  const { app, mara } = await openSample()
  await mara.getByRole('treeitem', { name: 'Meeting notes' }).click()
  await mara.getByRole('tab', { name: 'Wiki' }).click()
  const pages = mara.getByRole('navigation', { name: 'Pages' })
  await pages.getByRole('button', { name: 'Fridays' }).click()
  await mara.getByRole('heading', { name: 'Fridays' }).waitFor()
  const address = mara.url()

  // What is typed while the editor can't be loaded stands in the text as well.
  await mara.route('**/html-editor*', route => route.abort())
  await mara.getByRole('button', { name: 'Edit', exact: true }).click()
  const again = mara.getByRole('article').getByRole('button', { name: 'Try again' })
  await again.waitFor()
  await mara.keyboard.type('But for ')
  await mara.unroute('**/html-editor*')
  await again.click()
  await mara.getByRole('textbox', { name: 'Fridays' }).getByText('But for ').waitFor()
  await mara.keyboard.type('cake.')
  await mara.getByRole('textbox', { name: 'Fridays' }).getByText('But for cake.').waitFor()
  await mara.goBack()
  const question = mara.getByRole('alertdialog')
  app.faults.refuseNext('PUT lists/:listAllId/entries/:entryAllId', 'API_LIMIT_EXCEEDED')
  await question.getByRole('button', { name: 'Save' }).click()
  const problem = mara.getByRole('alert').filter({ hasText: 'not saved yet' })
  await problem.waitFor()
  expect(mara.url()).toBe(address)
  await problem.getByRole('button', { name: 'Try again' }).click()
  await mara.getByRole('button', { name: 'Edit', exact: true }).waitFor()

  await mara.goto(address)
  await mara.getByRole('article').getByText('But for cake.').waitFor()
  await pages.getByRole('button', { name: 'Start' }).click()
  await mara.getByText('Each meeting has a page of its own.').waitFor()
})

test('of twenty files one is refused and named, one is deleted from the preview, and only those in sight are in the page', {
  timeout: 300_000,
}, async () => {
  const { app, mara } = await openSample()
  await mara.getByRole('treeitem', { name: 'Rebrand' }).click()
  await mara.getByRole('tab', { name: 'Files' }).click()
  const tiles = mara.locator('.tavrik-files__tile')
  await tiles.first().waitFor()
  const before = await tiles.count()

  app.faults.refuseNext('POST lists/:listAllId/files', 'FORBIDDEN')
  const files = Array.from({ length: 20 }, (_, index) => ({
    name: `Sketch ${index}.txt`,
    mimeType: 'text/plain',
    buffer: Buffer.from('Owl'),
  }))
  await mara.locator('.tavrik-files__tools input[type=file]').setInputFiles(files)
  const refusal = mara.getByText(/“Sketch \d+\.txt” was not uploaded/)
  await refusal.waitFor()
  await expect.poll(() => tiles.count()).toBe(before + 19)
  // Their order is that in which the server got them.
  await expect.poll(() => mara.evaluate(() => tavrik.isQueueEmpty())).toBe(true)
  const [name = ''] = /Sketch \d+\.txt/.exec(await refusal.innerText()) ?? []
  expect(await tiles.filter({ hasText: name }).count()).toBe(0)

  const [first = '', second = ''] = await tiles.locator('.tavrik-files__name').allInnerTexts()
  await tiles.filter({ hasText: first }).click()
  const preview = mara.getByRole('dialog', { name: first })
  await preview.getByRole('button', { name: 'Next' }).click()
  await mara.getByRole('dialog', { name: second }).getByRole('button', { name: 'Delete' }).click()
  await mara.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => tiles.filter({ hasText: second }).count()).toBe(0)
  expect(await tiles.filter({ hasText: first }).count()).toBe(1)

  const { database } = app.runtime
  const columns = (database.prepare('PRAGMA table_info(files)').all() as { name: string }[])
    .map(({ name }) => name)
    .filter(name => !['id', 'uuid', 'shortId'].includes(name))
  for (let copy = 0; copy < 30; copy++)
    database.exec(
      `INSERT INTO files (uuid, shortId, ${columns}) SELECT uuid || '-${copy}', shortId || '${copy}', ${columns} FROM files WHERE uuid NOT LIKE '%-%-%-%-%-%' AND homeListId IS NOT NULL`,
    )
  database.exec(
    `INSERT INTO fileHolds (fileId, holder, holderId, part, listId)
    SELECT id, 'lists', homeListId, 'files', homeListId FROM files WHERE id NOT IN (SELECT fileId FROM fileHolds)`,
  )
  await mara.reload()
  // Rows that wait for their next content are hidden, and may come first or last.
  const shownTiles = tiles.filter({ visible: true })
  await shownTiles.first().waitFor()
  const scroller = mara.locator('.tavrik-files .ui-virtual-scroller')
  await expect.poll(() => scroller.evaluate(({ scrollHeight }) => scrollHeight)).toBeGreaterThan(5000)
  await scroller.evaluate(element => element.scrollTo({ top: element.scrollHeight }))
  await shownTiles.last().waitFor()
  expect(await tiles.count()).toBeLessThanOrEqual(200)
})
