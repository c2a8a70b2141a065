/** A list that comes from a file and leaves as one: what needs the built page, its threads and its frames. */
import { expect, onTestFinished, test } from 'vitest'
import { openList } from '../server/lists/testing'
import { browser, client, maxTestWaitMs, tokenCookieFor } from './testing'

test('pasted rows become a list, which is then exported as a PDF and printed', async () => {
  const { url, signInSample, workspaceId, ask } = await openList({ client })
  const context = await browser.newContext({
    locale: 'en',
    viewport: { width: 1440, height: 900 },
    acceptDownloads: true,
  })
  context.setDefaultTimeout(maxTestWaitMs)
  onTestFinished(() => context.close())
  await context.addCookies([tokenCookieFor(url, signInSample('mara'))])
  const page = await context.newPage()
  await page.goto(url)
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click()

  await page.getByRole('button', { name: 'Create', exact: true }).first().click()
  await press(/^Import/)
  await press('CSV')
  await press('Choose')
  await page
    .getByLabel('Or paste the rows here')
    .fill('Name;Price;Tasting\nTea, grün;"1.234,56";18.06.2027 14:00\nЧай;2;')
  await press('Preview')
  await page.getByRole('cell', { name: '1,234.56' }).waitFor()
  await page.getByRole('cell', { name: '2:00 PM' }).waitFor()
  await press('Create list')
  await page.getByRole('row').filter({ hasText: 'Чай' }).first().waitFor()
  // The page shows it before the server has it.
  const readLists = () => ask('GET workspaces/:workspaceAllId/lists', { workspaceAllId: workspaceId })
  await expect.poll(async () => (await readLists()).map(({ name }) => name)).toContain('Imported list')

  // What is still leaving has the keys. Once the list has taken them, the dialog may be long in coming.
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  await page.evaluate(() => addEventListener('keydown', event => Reflect.set(window, 'lastPress', event), true))
  const print = async () => {
    await page.keyboard.press('Control+p')
    return page.evaluate(() => Reflect.get(window, 'lastPress').defaultPrevented)
  }
  await expect.poll(print).toBe(true)
  await press('Generate')
  const [file] = await Promise.all([page.waitForEvent('download'), press('Download')])
  expect(file.suggestedFilename()).toBe('Imported_list.pdf')
  await page.keyboard.press('Escape')
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)

  await page.keyboard.press('Control+a')
  await page.locator('.tavrik-selection-bar__command').last().click()
  await page.getByText('Print one by one').click()
  const sheet = page.frameLocator('iframe[title="Pages as they will be printed"]').locator('.pagedjs_page')
  await sheet.getByText('Чай').waitFor()
})
