/** One list as a table, as cards and as a tree, while a colleague works in it too. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isEqual } from 'es-toolkit'
import type { Locator, Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { openApp } from './testing'

/** With the sample workspace, which only a server with a folder offers. */
async function openSample() {
  // mkdtemp adds a random suffix to the prefix, so a test gets a folder of its own and finds
  // nothing that another one has changed.
  const data = await mkdtemp(join(tmpdir(), 'tavrik-views-'))
  // Registered before the app opens, so the folder goes even if opening fails. Vitest runs these
  // hooks in reverse order: anything registered later is finished first.
  onTestFinished(() => rm(data, { recursive: true }))
  return openApp({ data })
}
const open = async (page: Page, view: string) => {
  // The first of possibly several links, because Playwright refuses to click a locator that
  // matches more than one element.
  await page.getByRole('main').getByRole('link', { name: 'Rebrand' }).first().click()
  // Without exact, 'List' would match any tab whose name contains it, in whatever case.
  const tab = page.getByRole('tab', { name: view, exact: true })
  await tab.waitFor()
  // A press on the open one leads to its settings.
  if ((await tab.getAttribute('aria-selected')) !== 'true') await tab.click()
}
/**
 * The text may be a part of the title, so 'Teaser page' still finds the card once it reads 'Teaser
 * page with birds'. The locator is looked up anew at each use.
 */
const card = (page: Page, title: string) => page.locator('.tavrik-badge').filter({ hasText: title }).first()
const dragBehind = async (page: Page, dragged: Locator, target: Locator, sideways = 0) => {
  // Until it stands still.
  await dragged.hover()
  // Measured after the hover, which may scroll the row into view; a box taken earlier could be out
  // of date. Both boxes are relative to the viewport, as the mouse positions are.
  const from = await dragged.boundingBox()
  const to = await target.boundingBox()
  // boundingBox answers null for an element that is not visible.
  if (!from || !to) throw new Error('Both have to be in sight')
  await page.mouse.move(from.x + 100, from.y + from.height / 2)
  await page.mouse.down()
  // The pointer first moves 6 pixels each way with the button down, so the drag has begun before
  // the long way to the target.
  await page.mouse.move(from.x + 106, from.y + from.height / 2 - 6, { steps: 3 })
  // Four fifths down the target lies in its lower half, which means behind it. A row at 200 that
  // is 40 high is met at 232. With sideways left at 0 the pointer ends 100 pixels from the left
  // edge of the dragged row.
  await page.mouse.move(from.x + 100 + sideways, to.y + to.height * 0.8, { steps: 10 })
  await page.mouse.up()
}

test('under a filter a row that is dragged into another group changes its group and place alone', async () => {
  const app = await openSample()
  const page = await app.visit('/', { viewport: { width: 1800, height: 900 } })
  await open(page, 'By phase')
  const row = (title: string) => page.locator('.tavrik-table-view-body-row').filter({ hasText: title })
  const read = () => row('Brand guide').getByRole('gridcell').allInnerTexts()
  await page.getByPlaceholder('Search in this list').fill('r')
  // The count shows that the filter has taken effect; reading earlier could catch the unfiltered
  // table.
  await page.getByText('17 tasks').waitFor()
  const before = await read()
  // Guards the expectation below: with no such cell, the map would replace nothing and a drag
  // without effect would pass.
  expect(before).toContain('Identity')
  await dragBehind(page, row('Brand guide'), row('Kick-off'))
  await expect.poll(read).toEqual(before.map(text => (text === 'Identity' ? 'Discovery' : text)))
  await page.keyboard.press('Control+z')
  await expect.poll(read).toEqual(before)
})

test('a title that is half typed is kept when its card scrolls away, and when a colleague completes the task', async () => {
  const app = await openSample()
  const page = await app.visit('/')
  const colleague = await app.visitAs('jonas', '/')
  await open(page, 'List')
  // Leaves the editor open: End puts the caret behind the title, so the text is appended, and
  // Enter is left to the caller.
  const type = async (title: string, text: string) => {
    await card(page, title).focus()
    await page.keyboard.press('F2')
    await page.keyboard.press('End')
    await page.keyboard.type(text)
  }
  await type('Wordmark, round three', ', for')
  await page.locator('.tavrik-list-view .ui-virtual-scroller').evaluate(element => element.scrollTo(0, 5000))
  // Keys go to whatever has the focus, so the whole title can come about only if the editor kept
  // both focus and text while scrolled away.
  await page.keyboard.type(' good')
  await page.keyboard.press('Enter')
  await page.locator('.tavrik-list-view .ui-virtual-scroller').evaluate(element => element.scrollTo(0, 0))
  await card(page, 'Wordmark, round three, for good').waitFor()

  await open(colleague, 'List')
  await type('Teaser page', ' with')
  await card(colleague, 'Teaser page').getByRole('checkbox').click()
  await page.keyboard.type(' birds')
  await page.keyboard.press('Enter')
  // Awaited on the colleague's screen, so the title has been saved as well as shown where it was
  // typed.
  await card(colleague, 'Teaser page with birds').waitFor()
})

test('a branch that is moved by keys and by dragging is the same for a colleague', async () => {
  const app = await openSample()
  const page = await app.visit('/')
  const colleague = await app.visitAs('jonas', '/')
  await Promise.all([open(page, 'Hierarchy'), open(colleague, 'Hierarchy')])
  // Gives the rows as level and title, such as '2 Shelf audit in six shops'. They are sorted by
  // their place on the screen, since the order in the document need not be the same, and hidden
  // ones are left out.
  const read = (where: Page) =>
    where.locator('.tavrik-hierarchy-view [role=treeitem]').evaluateAll(rows =>
      rows
        .filter(row => (row as HTMLElement).style.visibility !== 'hidden')
        .map(row => ({
          top: row.getBoundingClientRect().top,
          text: `${row.ariaLevel} ${row.querySelector('a')?.textContent}`,
        }))
        .sort((one, other) => one.top - other.top)
        .map(({ text }) => text),
    )
  const bothShowTheSame = () =>
    expect.poll(() => Promise.all([page, colleague].map(read))).toSatisfy(([here, there]) => isEqual(here, there))
  await card(page, 'Brand guide').waitFor()
  // The 30 pixels to the right ask for a place one level deeper, not just one behind the target.
  await dragBehind(page, card(page, 'Brand guide'), card(page, 'Interviews'), 30)
  await expect.poll(() => read(page)).toContain('2 Brand guide, first draft')
  // A task below the moved one, now at level 3: the branch came along as a whole.
  await expect.poll(() => read(page)).toContain('3 Colours for print and screen')
  await bothShowTheSame()

  await page.keyboard.press('Escape')
  // The presses count from where the drag left the focus, so another order of rows would lead to
  // another task.
  for (let row = 0; row < 2; row++) await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Alt+ArrowRight')
  await expect.poll(() => read(page)).toContain('2 Shelf audit in six shops')
  await bothShowTheSame()
})
