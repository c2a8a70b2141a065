/** A phone whose keyboard rises: what is written stays in sight, and a finger meets what it aims at. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { devices, type Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { openApp, phone, restOn } from './testing'

/** With the sample workspace, which only a server with a folder offers. */
async function openSample() {
  const data = await mkdtemp(join(tmpdir(), 'tavrik-thumb-'))
  onTestFinished(() => rm(data, { recursive: true }))
  return openApp({ data })
}
/** Browsers make the page lower then. */
const riseKeyboard = (page: Page) => page.setViewportSize({ width: 390, height: 506 })

test('a new task of a timeline is in sight while it is written, and a list says what it is searched for', async () => {
  const app = await openSample()
  const page = await app.visit('/home', 'phone')
  const main = page.getByRole('main')
  await main.getByRole('link', { name: 'Harbour Street café' }).first().tap()
  await page.getByText('Workload', { exact: true }).waitFor()
  await page.getByRole('button', { name: 'New task' }).last().tap()
  const title = page.getByRole('textbox', { name: 'Title' })
  await title.waitFor()
  await riseKeyboard(page)
  await title.tap({ trial: true })
  await page.keyboard.type('Order the sign')
  await page.getByRole('button', { name: 'Done', exact: true }).tap()
  await page.getByRole('gridcell', { name: 'Order the sign' }).first().waitFor()

  await page.goto(`${app.url}/home`)
  await main.getByRole('link', { name: 'Suppliers' }).first().tap()
  await page.getByRole('gridcell', { name: 'Inkwell Press' }).first().waitFor()
  const search = page.getByPlaceholder('Search in this list')
  await page.getByRole('button', { name: 'Search in this list' }).tap()
  await search.fill('kiln')
  await page.getByRole('gridcell', { name: 'Inkwell Press' }).first().waitFor({ state: 'detached' })
  await page.reload()
  await expect.poll(() => search.inputValue()).toBe('kiln')
  // Nobody asked for a keyboard.
  expect(await search.evaluate(field => field === document.activeElement)).toBe(false)

  // Also when it is the filter that looks for a word.
  await page.getByRole('button', { name: 'Search in this list' }).tap()
  await search.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Filter' }).tap()
  await page.getByRole('dialog').getByRole('textbox').last().fill('press')
  await expect.poll(() => search.inputValue()).toBe('press')
})

test('what is typed takes the place of a proposed name, and a number gets its sign where the keys have none', async () => {
  const app = await openSample()
  const page = await app.visit('/home', 'phone')
  await page.getByRole('main').getByRole('link', { name: 'Suppliers' }).first().tap()
  await page.getByRole('gridcell', { name: 'Inkwell Press' }).tap()
  await page.getByRole('button', { name: 'Add field' }).tap()
  const name = page.getByRole('textbox', { name: 'Name' })
  await name.tap()
  await page.keyboard.type('Balance')
  expect(await name.inputValue()).toBe('Balance')
  await page.getByRole('option', { name: /^Number An/ }).tap()
  await page.getByRole('button', { name: 'Add field' }).last().tap()

  const balance = page.getByRole('textbox', { name: 'Balance' })
  await balance.tap()
  await page.keyboard.type('12')
  await page.getByRole('button', { name: 'Plus or minus' }).tap()
  expect(await balance.inputValue()).toBe('-12')
  await page.getByRole('button', { name: 'Done', exact: true }).tap()
  await expect.poll(() => balance.inputValue()).toBe('-12.00')
})

test('a tap in a table chooses one more entry, once the first is chosen', async () => {
  const app = await openSample()
  const page = await app.visit('/home', 'phone')
  await page.getByRole('main').getByRole('link', { name: 'Suppliers' }).first().tap()
  const press = page.getByRole('row').filter({ hasText: 'Inkwell Press' })
  await restOn(press.getByRole('gridcell').first())
  await page.getByText('Select', { exact: true }).tap()
  const bar = page.locator('.tavrik-selection-bar__count')
  await expect.poll(() => bar.textContent()).toMatch(/^1 /)
  await page.getByRole('row').filter({ hasText: /kiln/i }).first().getByRole('gridcell').first().tap()
  await expect.poll(() => bar.textContent()).toMatch(/^2 /)
  await press.getByRole('gridcell').first().tap()
  await expect.poll(() => bar.textContent()).toMatch(/^1 /)
})

test('with a keyboard of its own, a tablet takes the name that is typed over a tapped cell', async () => {
  const app = await openSample()
  const page = await app.visit('/home', devices['iPad Pro 11 landscape'])
  await page.getByRole('main').getByRole('link', { name: 'Rebrand' }).first().tap()
  const row = page.getByRole('row').filter({ hasText: 'Shelf audit in six shops' })
  await row.getByRole('gridcell', { name: 'Amira Haddad' }).tap()
  const search = page.getByRole('dialog').getByRole('combobox')
  await search.waitFor()
  // Nobody has asked for a keyboard yet.
  await page.locator('[role=dialog]:focus').waitFor()
  await page.keyboard.type('Jonas')
  await expect.poll(() => search.inputValue()).toBe('Jonas')

  // Over a cell that was reached by keys, with a dialog that opens its search from a button.
  await page.keyboard.press('Escape')
  await expect.poll(() => search.inputValue()).toBe('')
  await page.keyboard.press('Escape')
  await search.waitFor({ state: 'detached' })
  await row.getByRole('gridcell', { name: '12', exact: true }).tap()
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await page.keyboard.type('Ink')
  await expect.poll(() => search.inputValue()).toBe('Ink')
})

test('Enter with Ctrl sends a message from the keyboard of a tablet, where Enter alone begins a new line', async () => {
  const app = await openSample()
  const page = await app.visit('/home', devices['iPad Pro 11 landscape'])
  await page.getByRole('main').getByRole('link', { name: 'Rebrand' }).first().tap()
  await page.getByRole('button', { name: /^Chat \d/ }).tap()
  const field = page.getByRole('textbox', { name: 'Message' })
  await field.tap()
  await page.keyboard.type('Proofs are in.')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Who looks?')
  await page.keyboard.press('Control+Enter')
  await expect.poll(() => field.textContent()).toBe('')
  await page.getByText(/Proofs are in\.\s*Who looks\?/).waitFor()
})

test('an iPhone’s own “Done” above the keyboard adds the task that was typed, and saves its notes', async () => {
  const app = await openSample()
  const page = await app.visit('/home', devices['iPhone 14'])
  await page.getByRole('main').getByRole('link', { name: 'Rebrand' }).first().tap()
  await page.getByRole('tab', { name: 'Board', exact: true }).tap()
  await page.getByRole('button', { name: 'New task', exact: true }).tap()
  await page.locator('textarea:focus').waitFor()
  await page.keyboard.type('Ring the printer')
  // All that the page learns of that press.
  const pressDone = () =>
    page.evaluate(() => document.activeElement instanceof HTMLElement && document.activeElement.blur())
  await pressDone()
  await page.getByText('Ring the printer', { exact: true }).tap()

  const notes = page.locator('.tavrik-text-row').first()
  await notes.tap()
  await page.locator('[contenteditable=true]:focus').waitFor()
  await page.keyboard.type('Before noon')
  await pressDone()
  await page.locator('[contenteditable=true]').waitFor({ state: 'detached' })
  await notes.getByText('Before noon').waitFor()
})

test('a tap on the arrow of a block folds it, and does not begin to write', async () => {
  const app = await openSample()
  await app.signIn(app.signInSample())('POST users/me/apps', { appType: 'quillbrook' })
  const page = await app.visit('/home', { ...phone, app: 'quillbrook' })
  await page.getByRole('link', { name: 'Workshop notes' }).tap()
  await page.getByText('Kraft paper', { exact: true }).first().tap()
  const below = page.getByText('Hand stamps dry in under a minute')
  await below.waitFor()
  await page.getByRole('button', { name: 'Hide what lies below' }).first().tap()
  await below.waitFor({ state: 'hidden' })
})

test('what a thumb has ticked by mistake comes back by the notice, with all that lay below it', async () => {
  const app = await openSample()
  const page = await app.visit('/home', 'phone')
  await page.getByRole('main').getByRole('link', { name: 'Harbour Street café' }).first().tap()
  const countDone = () => page.getByRole('checkbox', { name: 'Done', checked: true }).count()
  const first = page.getByRole('checkbox', { name: 'Done' }).first()
  await first.waitFor()
  await expect.poll(countDone).toBe(2)
  await first.tap()
  await expect.poll(countDone).toBe(5)
  await page.getByRole('button', { name: 'Undo', exact: true }).tap()
  await expect.poll(countDone).toBe(2)

  // One that rests there asks for the menu, as anywhere in the row.
  await restOn(first, [8, 8])
  await page.getByText('Duplicate', { exact: true }).waitFor()
  expect(await countDone()).toBe(2)
})
