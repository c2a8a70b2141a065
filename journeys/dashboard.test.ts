/*
 * Drives the dashboard in a browser while the same user's API client works beside it. Two entries
 * with a due date far ahead give the chart something to count, then one widget is dragged onto
 * another's place and the positions have to survive a reload. At last the API marks one entry as
 * done, and the open page has to count one fewer and lead to the entry that is left. The steps
 * build on one another, so their order matters.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import type { NewEntry } from '#contract/entries'
import { openApp } from './testing'

/**
 * Gives one string for each widget, such as `Projects 24 310`: its heading, left and top. Rounding
 * keeps fractions of a pixel from counting as a move.
 */
const placesOf = (page: Page) =>
  page.locator('[widget-uuid]').evaluateAll(slots =>
    slots.map(slot => {
      const { left, top } = slot.getBoundingClientRect()
      return `${slot.querySelector('h2')?.textContent} ${Math.round(left)} ${Math.round(top)}`
    }),
  )

test('widgets stay where they are dropped, follow what colleagues do, and lead to what they count', async () => {
  const app = await openApp()
  const token = app.signInSample('mara')
  const ask = app.signIn(token)
  const workspace = await ask('POST workspaces', { name: 'Studio' })
  const list = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Launch', resourceType: 'taskList' },
    { workspaceAllId: workspace.id },
  )
  const listId = list.id
  const fields = await ask('GET lists/:listAllId/elements', { listAllId: listId })
  const field = (role: string) => fields.find(({ resourceRole }) => resourceRole === role)
  // `Promise.all` keeps the order of the titles whichever request ends first, so `first` is the
  // poster, which is marked as done further down.
  const [first] = await Promise.all(
    ['Poster', 'Flyer'].map(title =>
      ask(
        'POST lists/:listAllId/entries',
        {
          [`${field('title')?.uuid}_text`]: title,
          [`${field('dueDate')?.uuid}_date`]: '2131-03-03',
        } as object as NewEntry,
        { listAllId: listId },
      ),
    ),
  )

  const page = await app.visit('/home')
  await page.getByRole('button', { name: 'Show dashboard' }).click()
  const chart = page.getByRole('region', { name: 'Task status by list' })
  const bar = chart.getByRole('button', { name: /Launch, Upcoming/ })
  await expect.poll(() => bar.textContent()).toContain('2')

  // What stands there moves down.
  const before = await placesOf(page)
  const handle = page.getByRole('region', { name: 'Done today' }).locator('header')
  const from = await handle.boundingBox()
  const goal = await page.getByRole('region', { name: 'Projects' }).boundingBox()
  if (!from || !goal) throw new Error('There are no widgets')
  await page.mouse.move(from.x + 30, from.y + 10)
  await page.mouse.down()
  // The way is made in eight moves, so the page sees a drag and not a single leap.
  await page.mouse.move(goal.x + 60, goal.y + 40, { steps: 8 })
  await page.mouse.up()
  const savedWidgets = async () => (await ask('GET auth/currentuser')).settings?.projectsDashboardWidgets
  // Without waiting for the saved settings, the reload could come before the new places have
  // reached the server.
  await expect.poll(savedWidgets).toBeTruthy()
  // Those that follow how far something is scrolled never end.
  const countMoving = () =>
    page.evaluate(() => document.getAnimations().filter(({ timeline }) => timeline === document.timeline).length)
  // Places read during an animation would be those on the way, and the comparison after the reload
  // would fail.
  await expect.poll(countMoving).toBe(0)
  const after = await placesOf(page)
  expect(after).not.toEqual(before)
  await page.reload()
  await expect.poll(() => placesOf(page)).toEqual(after)

  const stage = field('stage')
  const done = stage?.elementData?.predefinedCategories?.find(({ resourceRole }) => resourceRole === 'done')
  await ask(
    'PUT lists/:listAllId/entries/:entryAllId',
    { [`${stage?.uuid}_categories`]: [done?.id] } as object as NewEntry,
    {
      listAllId: listId,
      entryAllId: first?.uuid as string,
    },
  )
  await expect.poll(() => bar.textContent()).toContain('1')
  await bar.press('Enter')
  const panel = page.locator('[dock-mode=outerRight]')
  // The flyer has to be there first, since a panel that is still empty would lack the poster as
  // well.
  await expect.poll(() => panel.textContent()).toContain('Flyer')
  expect(await panel.textContent()).not.toContain('Poster')
})
