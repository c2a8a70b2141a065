/** A long list as a board: what somebody sees of it is the same after a reload, whoever has changed it meanwhile. */
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { createUUID, makeRandom } from '#shared/utils/random'
import { idsOf, makeBoard } from '../bench/boards'
import { openApp, phone } from './testing'

/**
 * Gives two people one board. By default `visit` opens it as mara, while `act` changes it as jonas
 * on the server without a browser, so mara's page sees such changes as those of a colleague.
 */
async function openBoard(size: Parameters<typeof makeBoard>[2]) {
  const app = await openApp()
  const [mara, jonas] = (['mara', 'jonas'] as const).map(name => app.signInSample(name)) as [string, string]
  const board = await makeBoard(app.runtime, [mara, jonas], size)
  const act = app.runtime.actAs({ user: app.people.findCaller(jonas)?.user })
  // The given options come last and may replace the viewport, as `phone` does. The page is
  // returned once a first card is drawn, or the readers below would find an empty board.
  const visit = async (name: 'mara' | 'jonas' = 'mara', options = {}) => {
    const page = await app.visitAs(name, board.address, { viewport: { width: 1440, height: 900 }, ...options })
    await page.locator('.tavrik-kanban-view .tavrik-badge').first().waitFor()
    return page
  }
  return { ...app, ...board, listId: board.list.id, act, visit }
}

type Position = { x: number; y: number }
/**
 * Exact, or "Stage 1" would also find "Stage 10". With several sections a column has more than one
 * cell of the same name, and `index` picks among them.
 */
const cellOf = (page: Page, column: string, index = 0): Locator =>
  page.getByRole('region', { name: column, exact: true }).nth(index)
/** Counts and sums of all that is in sight, by name. */
const readHeads = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>('.tavrik-kanban-view header')]
      .map(head => [...head.children].map(part => part.textContent).join(' '))
      .sort(),
  )
/** The titles of the cards in sight, from top to bottom. */
const readTitles = (cell: Locator) =>
  cell.evaluate(element =>
    [...element.querySelectorAll<HTMLElement>('.ui-virtual-rows__row')]
      .filter(row => row.style.visibility !== 'hidden')
      .sort((one, other) => one.getBoundingClientRect().top - other.getBoundingClientRect().top)
      .map(row => row.querySelector('.tavrik-badge__title')?.textContent ?? ''),
  )
const scrollCards = (cell: Locator, top: number) =>
  cell.locator('.ui-virtual-scroller').evaluate((element, top) => {
    element.scrollTop = top
  }, top)

test('a card from far down is dragged to a cell out of sight, and is found there anew', async () => {
  const { visit } = await openBoard({ columns: 8, sections: 2, count: 1200 })
  const page = await visit()
  const source = cellOf(page, 'Stage 1')
  // Nine tenths of the way down: of 10,000 pixels, 9,000.
  const far = await source.locator('.ui-virtual-scroller').evaluate(element => element.scrollHeight * 0.9)
  await scrollCards(source, far)
  await expect
    .poll(async () => {
      const titles = await readTitles(source)
      // A row whose card isn't loaded yet reads as an empty title, so this waits until real cards
      // fill the place that was scrolled to.
      return titles.length > 5 && titles.every(Boolean)
    })
    .toBe(true)
  const card = source.locator('.tavrik-badge:visible').nth(3)
  // Until it stands still.
  await card.hover()
  const box = (await card.boundingBox()) as Position
  const grip = { x: box.x + 60, y: box.y + 12 }
  await page.mouse.move(grip.x, grip.y)
  await page.mouse.down()
  // Cards that are measured late move the others, so another one may lie there by now.
  const title = await page.evaluate(
    ({ x, y }) =>
      document.elementFromPoint(x, y)?.closest('.tavrik-badge')?.querySelector('.tavrik-badge__title')?.textContent ??
      '',
    grip,
  )
  // A short way first, so that the drag is under way before the pointer goes to the edge.
  await page.mouse.move(box.x + 90, box.y + 20, { steps: 4 })
  // At the edge the board moves on. The copy that follows the pointer has surroundings of the same names.
  const ground = page.locator('.tavrik-board-layout__ground').first()
  // Fifteen pixels from the right edge of a window 1440 wide.
  await page.mouse.move(1425, 300, { steps: 10 })
  // What is left to scroll: with a width of 2600, 1440 of it in sight and 1160 scrolled, nothing.
  // Less than 2 allows for fractions of a pixel.
  await expect
    // To its end, or the place that is read next has moved by the time of the drop.
    .poll(() => ground.evaluate(({ scrollLeft, clientWidth, scrollWidth }) => scrollWidth - clientWidth - scrollLeft))
    .toBeLessThan(2)
  const target = cellOf(page, 'Stage 8')
  // Measured after the board has stopped, as the cell moves along with it.
  const place = (await target.locator('.tavrik-kanban-view__cards').boundingBox()) as Position
  await page.mouse.move(place.x + 60, place.y + 150, { steps: 6 })
  // The slot shows that the cell has taken notice of the card. Letting go earlier could drop it
  // nowhere.
  await expect.poll(() => target.locator('[data-drag-slot]').count()).toBeGreaterThan(0)
  // People look where it would land before they let go.
  await page.waitForTimeout(500)
  await page.mouse.up()
  await expect.poll(() => readTitles(target)).toContain(title)

  /** The card among its neighbours, and what is counted where it was and where it is. */
  async function look(on: Page) {
    // The first and the last stage are not in sight together, so the board is moved to each end
    // before that end is read.
    const scrollBoard = (left: number) =>
      on.locator('.tavrik-board-layout__ground').evaluate((element, left) => {
        element.scrollLeft = left
      }, left)
    await scrollBoard(0)
    await cellOf(on, 'Stage 1').waitFor()
    const heads = (await readHeads(on)).filter(head => head.startsWith('Stage 1 '))
    // More than there is. The browser stops at the end by itself.
    await scrollBoard(10_000)
    await cellOf(on, 'Stage 8').waitFor()
    heads.push(...(await readHeads(on)).filter(head => head.startsWith('Stage 8 ')))
    const titles = await readTitles(cellOf(on, 'Stage 8'))
    const index = titles.indexOf(title)
    // With the card at index 4 these are the titles 3 to 5, and at index 0 the first two. If it
    // isn't there, index is -1 and the first title alone is left, which the polls take as not
    // found yet.
    return { around: titles.slice(Math.max(0, index - 1), index + 2), heads }
  }
  const fresh = await visit('jonas')
  await expect.poll(() => look(fresh).then(({ around }) => around)).toContain(title)
  // The page of jonas was loaded after the drop, so it tells what the server has stored. Mara's
  // page, where the card was dragged, must come to show the same.
  const expected = await look(fresh)
  // Two heads for each of the two stages, as there are two sections. It keeps two empty lists from
  // passing as equal.
  expect(expected.heads.length).toBe(4)
  await expect.poll(() => look(page)).toEqual(expected)
})

test('what a colleague changes, archives and adds at random is counted in every head', async () => {
  const { visit, act, listId, x, number, title, uuids } = await openBoard({
    columns: 4,
    count: 1200,
  })
  const page = await visit()
  const { pick, below } = makeRandom(7)
  const archived = new Set<string>()
  for (let change = 0; change < 200; change++) {
    // What was archived isn't picked again. New entries don't join `uuids`, so they stay as they
    // were made.
    const uuid = pick(uuids.filter(each => !archived.has(each)))
    const values = {
      ...toValue(`${x.uuid}_categories`, [pick(idsOf(x))]),
      ...toValue(`${number.uuid}_number`, below(100)),
    }
    // 0 changes an entry, 1 adds one, and 2 archives one. Each change is awaited, so they reach
    // the server in this order.
    const kind = below(3)
    if (kind === 0) await act('UPDATE_LIST_ENTRY', { listId, uuid }, values)
    else if (kind === 1)
      await act(
        'CREATE_LIST_ENTRY',
        { listId, uuid: createUUID() },
        { ...values, ...toValue(`${title.uuid}_text`, 'New') },
      )
    else {
      archived.add(uuid)
      await act('DEPRECATE_LIST_ENTRY', { listId, uuid }, {})
    }
  }
  // Opened after the last change, this page reads everything at once. Mara's was open all the
  // while and had to follow 200 single changes, so a wrong step in its counting shows as a
  // difference.
  const fresh = await visit('jonas')
  const expected = await readHeads(fresh)
  await expect.poll(() => readHeads(page)).toEqual(expected)
  // And so do the cards.
  for (const column of ['Stage 1', 'Stage 4'])
    await expect
      .poll(async () => (await readTitles(cellOf(page, column))).slice(0, 8))
      .toEqual((await readTitles(cellOf(fresh, column))).slice(0, 8))
})

test('a colleague sees columns moved and deleted, and no entry is gone', async () => {
  const { visit, uuids } = await openBoard({ columns: 4, count: 60 })
  const mara = await visit('mara')
  const jonas = await visit('jonas')
  // The labels in the order of the document, which is that of the columns. "No Stage" passes the
  // filter too.
  const columns = (page: Page) =>
    page
      .getByRole('region')
      .evaluateAll(regions =>
        regions.map(region => region.getAttribute('aria-label')).filter(label => /Stage/.test(label ?? '')),
      )
  // Adds up what the columns count, for instance 15 four times as 60, so an entry that dropped out
  // of every column would be missed.
  const total = (page: Page) =>
    page.evaluate(() =>
      [...document.querySelectorAll('.tavrik-kanban-view__column .ui-count:not(.ui-push)')].reduce(
        (sum, count) => sum + Number(count.textContent),
        0,
      ),
    )
  // The fourth track, index 3, is "Stage 4". It is held 120 pixels from its left edge and taken to
  // the left, past the others.
  const head = (await mara.locator('[data-track]').nth(3).boundingBox()) as Position
  await mara.mouse.move(head.x + 120, head.y + 15)
  await mara.mouse.down()
  await mara.mouse.move(head.x, head.y + 15, { steps: 6 })
  await mara.mouse.move(330, head.y + 15, { steps: 12 })
  await mara.mouse.up()
  // Read at jonas, who did nothing, so the new order has come to him through the server.
  await expect.poll(() => columns(jonas)).toEqual(['Stage 4', 'Stage 1', 'Stage 2', 'Stage 3'])

  await mara.getByRole('button', { name: 'Stage 2', exact: true }).click()
  await mara.getByRole('button', { name: 'Delete' }).click()
  await mara.locator('.tavrik-ui-dialog-window--alert').getByRole('button', { name: 'Delete' }).click()
  for (const page of [mara, jonas]) {
    // The entries of the deleted stage now have none, which is why a column for them appears in
    // front.
    await expect.poll(() => columns(page)).toEqual(['No Stage', 'Stage 4', 'Stage 1', 'Stage 3'])
    await expect.poll(() => total(page)).toBe(uuids.length)
  }
})

test('a refused move goes back; without a connection a board opens, and a card moved by keys arrives later', async () => {
  const { visit, faults } = await openBoard({ columns: 3, count: 30 })
  const jonas = await visit('jonas')
  const before = await readHeads(jonas)
  const [first] = await readTitles(cellOf(jonas, 'Stage 1'))
  // Set before the move, as it concerns the next request of this kind.
  faults.refuseNext('PUT lists/:listAllId/entries/:entryAllId/sort', 'API_LIMIT_EXCEEDED')
  await jonas.keyboard.press('ArrowDown')
  // The arrow before chose a card, and this moves it one column to the right. The server refuses,
  // and "Drop" gives the change up.
  await jonas.keyboard.press('Alt+ArrowRight')
  await jonas.getByRole('button', { name: 'Drop' }).click()
  // Both the card and the counts must be back, since the page had shown the move before the
  // refusal came.
  await expect.poll(async () => (await readTitles(cellOf(jonas, 'Stage 1')))[0]).toBe(first)
  await expect.poll(() => readHeads(jonas)).toEqual(before)

  const mara = await visit('mara', { withServiceWorker: true })
  // Without a connection the reload below is served by the worker, so it has to be active by then.
  // `void` keeps the registration from being handed out of the page.
  await mara.evaluate(async () => void (await navigator.serviceWorker.ready))
  // The lists must have been copied to the device once, or there would be nothing to draw after
  // the cut.
  await expect
    .poll(() =>
      mara.evaluate(async () =>
        Object.values(await tavrik.getActiveListSynchronizations()).every(copy => copy?.wasSynchronizedAtLeastOnce),
      ),
    )
    .toBe(true)
  faults.cut(true)
  await mara.reload()
  await mara.locator('.tavrik-kanban-view .tavrik-badge').first().waitFor()
  const [title] = await readTitles(cellOf(mara, 'Stage 1'))
  await mara.keyboard.press('ArrowDown')
  // The move by keys needs a current card, so the next key waits for it.
  await expect.poll(() => mara.locator('.tavrik-badge[aria-current=true]').count()).toBe(1)
  await mara.keyboard.press('Alt+ArrowRight')
  // Still cut off: the page shows the move on its own. Jonas gets it after the connection is back.
  await expect.poll(async () => (await readTitles(cellOf(mara, 'Stage 2')))[0]).toBe(title)
  faults.cut(false)
  await expect.poll(async () => (await readTitles(cellOf(jonas, 'Stage 2')))[0]).toBe(title)
})

test('a search on a phone leads to the column of what it found', async () => {
  const { visit, act, listId, uuids, title, x } = await openBoard({ columns: 3, count: 6 })
  // The last category alone, still as a list: of three, the one behind "Stage 3".
  const values = { ...toValue(`${title.uuid}_text`, 'Kiln'), ...toValue(`${x.uuid}_categories`, idsOf(x).slice(-1)) }
  await act('UPDATE_LIST_ENTRY', { listId, uuid: uuids[0] as string }, values)
  const page = await visit('mara', phone)
  // In sight means that the cell begins within 60 pixels of the left edge. `evaluateAll` doesn't
  // wait for a match, so a column that isn't drawn counts as out of sight.
  const isInSight = () =>
    cellOf(page, 'Stage 3').evaluateAll(([cell]) => cell !== undefined && Math.abs(cell.getBoundingClientRect().x) < 60)
  // Checked beforehand, or the search could seem to work on a board that was there already.
  expect(await isInSight()).toBe(false)
  await page.getByRole('button', { name: 'Search in this list' }).tap()
  await page.getByPlaceholder('Search in this list').fill('Kiln')
  await expect.poll(isInSight).toBe(true)
})

test('on a phone a swipe over the last card of a column leads to the section below, whose title is in sight', async () => {
  const { visit } = await openBoard({ columns: 2, sections: 2, count: 4 })
  const page = await visit('mara', phone)
  const findNextSection = () =>
    page.locator('.tavrik-board-layout__ground').evaluate(ground => {
      const { top, height } = ground.getBoundingClientRect()
      const title = [...ground.querySelectorAll('.tavrik-board-layout__section > *')].at(-1)?.getBoundingClientRect()
      // Relative to the top of the board: a title at 700 on a board that begins at 100 starts at
      // 600. One pixel is allowed for rounding.
      return title && { start: Math.round(title.top - top), isInSight: title.bottom - top <= height + 1 }
    })
  await expect.poll(findNextSection).toMatchObject({ isInSight: true })
  const { x, y } = (await cellOf(page, 'Stage 1').locator('.tavrik-badge:visible').last().boundingBox()) as Position
  // Playwright's own touchscreen can tap but not swipe, so the touches go through the DevTools
  // protocol of Chromium.
  const touches = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: Position[]) =>
    touches.send('Input.dispatchTouchEvent', { type, touchPoints })
  await touch('touchStart', { x: x + 60, y: y + 15 })
  // The finger goes up by 120 pixels in four moves, beginning on the card itself, so the swipe
  // must not be held back by the list of cards.
  for (const distance of [20, 40, 80, 120]) await touch('touchMove', { x: x + 60, y: y + 15 - distance })
  await touch('touchEnd')
  // The title of the lower section ends exactly at the top edge of the board.
  await expect.poll(findNextSection).toMatchObject({ start: 0 })
})
