/** The views that all members of a workspace share. */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openApp } from './testing'

// The reader's page is loaded just once, so each poll on its tabs shows that a change made by Mara
// reaches an open page by itself. Renaming, moving and deleting build on one another: the list of
// names expected after each step is the starting point of the next.
test('views are named, put in order and deleted for everybody, by those who may', async () => {
  const app = await openApp()
  const ask = app.signIn(app.signInSample('mara'))
  const workspace = await ask('POST workspaces', { name: 'Studio', resourceType: 'viewContainer' })
  const place = { workspaceAllId: workspace.id }
  for (const [name, type] of [
    ['Today', viewTypes.USER_TODAY],
    ['Done', viewTypes.USER_DONE],
    ['All', viewTypes.USER_ALL],
  ] as const)
    await ask('POST workspaces/:workspaceAllId/views', { uuid: createUUID(), name, type }, place)
  const { uuid: userUUID } = await app.signIn(app.signInSample('jonas'))('GET auth/currentuser')
  await ask(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: createUUID(), userUUID, roleId: 'readOnlyWorkspaceUser' },
    place,
  )

  const path = `/w/${workspace.shortId}`
  // Without exact, a role's name is matched as a part and in any case, so a short one such as
  // "All" could fit more than one tab.
  const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })
  const tabsOf = (page: Page) => page.getByRole('tablist', { name: 'Views' }).getByRole('tab').allInnerTexts()
  const page = await app.visit(path)
  const reader = await app.visitAs('jonas', path)
  // Both have the same view open before it is renamed and later deleted, so the reader's page has
  // to cope with changes to the very view it shows.
  for (const each of [page, reader]) {
    await tab(each, 'Done').click()
    await each.locator('[role=tab][aria-selected=true]').filter({ hasText: 'Done' }).waitFor()
  }
  const name = (each: Page) => each.getByLabel('Name', { exact: true })

  await tab(page, 'Done').click()
  await name(page).fill('Finished')
  await page.keyboard.press('Enter')
  await expect.poll(() => tabsOf(reader)).toEqual(['Today', 'Finished', 'All'])
  // For a reader the open tab leads nowhere.
  await tab(reader, 'Finished').click()

  // Until they stand still.
  await tab(page, 'All').hover()
  const dragged = await tab(page, 'All').boundingBox()
  const first = await tab(page, 'Today').boundingBox()
  if (!dragged || !first) throw new Error('Both have to be in sight')
  await page.mouse.move(dragged.x + 20, dragged.y + 10)
  await page.mouse.down()
  // A short way in small steps first, so that the page sees a drag begin; then on to 2 pixels
  // inside the left edge of "Today", which drops "All" before it.
  await page.mouse.move(dragged.x + 10, dragged.y + 10, { steps: 3 })
  await page.mouse.move(first.x + 2, first.y + 10, { steps: 8 })
  await page.mouse.up()
  await expect.poll(() => tabsOf(reader)).toEqual(['All', 'Today', 'Finished'])
  // Counting doesn't wait. It comes this late so that a field opened by the reader's click would
  // have had time to appear.
  expect(await name(reader).count()).toBe(0)

  await tab(page, 'Finished').click()
  await page.getByText('Delete view').click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  // The deleted view was open in both pages. Each has to fall back to the first that is left,
  // which is "All" since the move.
  for (const each of [page, reader]) {
    await expect.poll(() => tabsOf(each)).toEqual(['All', 'Today'])
    await each.locator('[role=tab][aria-selected=true]').filter({ hasText: 'All' }).waitFor()
  }
})
