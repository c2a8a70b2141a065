/** People who came into a list by its public link or by a password. */
import { test } from 'vitest'
import type { ListElement } from '#contract/lists'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openApp } from './testing'

// Each row gives the words for the title, the way in, and who is signed in, where undefined means
// a guest. The way also decides how access is taken away at the end. With "as const" the ways stay
// literal types, so comparing them with a misspelt one fails to compile.
test.each([
  ['a guest', 'public link', undefined],
  ['a guest', 'password', undefined],
  ['somebody who is signed in', 'password', 'jonas'],
  ['a guest', 'password until a certain day', undefined],
] as const)('the open screen of %s follows what the %s allows, and closes when that ends', async (_who, way, name) => {
  const app = await openApp()
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Team' })).id
  const { id, shortId } = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Groceries' }, { workspaceAllId })
  const list = { listAllId: id as number }
  const [title] = await ask('GET lists/:listAllId/elements', list)
  // Adds through the server as the owner and not on the visitor's page. Values are keyed by the
  // element's uuid and a suffix for their kind, hence `_text`.
  const add = (text: string) =>
    ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...toValue(`${title?.uuid}_text`, text) }, list)
  await add('Milk')
  // Chosen here because the same uuid names the access and stands in the address that unlocks it.
  const uuid = createUUID()
  const path = `/c/${shortId}/groceries`
  const isPublic = way === 'public link'
  const access = { ...list, accessAllId: uuid }
  const providerData = { name: 'Neighbours', password: createUUID() }
  // Both ways start with the role listUser, so the steps below can expect the same of them.
  if (isPublic) await ask('PUT lists/:listAllId/publish', { roleId: 'listUser' }, list)
  else
    await ask('POST lists/:listAllId/accesses', { uuid, provider: 'password', providerData, roleId: 'listUser' }, list)

  // The password page gets the list's path as its redirect, so both ways end on the same list.
  const page = await app.visitAs(name, isPublic ? path : `/unlock/${uuid}?redirect=${path}`)
  if (!isPublic) {
    await page.getByLabel('Password', { exact: true }).fill(providerData.password)
    await page.keyboard.press('Enter')
  }
  const newEntry = page.getByRole('main').getByRole('button', { name: /^New (entry|task)/ })
  // The page has to be open before Bread is added; otherwise Bread could come with the first load
  // and would prove nothing about following.
  await newEntry.waitFor()
  await add('Bread')
  await page.getByText('Bread').waitFor()

  const roleId = 'readOnlyListUser'
  // The role is lowered while the page stays open, and nothing reloads it.
  await (isPublic
    ? ask('PUT lists/:listAllId/publish', { roleId }, list)
    : ask('PUT lists/:listAllId/accesses/:accessAllId', { roleId }, access))
  await newEntry.waitFor({ state: 'detached' })
  // Milk has to stay in sight: the right to add is gone, the right to read is not.
  await page.getByText('Milk').waitFor()

  // From here on the access itself ends: unpublished, deleted, or run out.
  if (isPublic) await ask('PUT lists/:listAllId/unpublish', list)
  else if (way === 'password') await ask('DELETE lists/:listAllId/accesses/:accessAllId', access)
  else
    app.runtime.database
      .prepare(`UPDATE accesses SET providerData = json_set(providerData, '$.expires_at', ?) WHERE uuid = ?`)
      .run(new Date().toISOString(), uuid)
  await page.getByText('Milk').waitFor({ state: 'detached' })
  await page.getByText('“Groceries” was archived or is no longer shared with you').first().waitFor()
})

test('a guest reads on a board whose tasks these are, though nobody tells guests who is in the folder', async () => {
  const app = await openApp()
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Team' })).id
  const given = { name: 'Fair', resourceType: 'taskList' } as const
  const { id, shortId } = await ask('POST workspaces/:workspaceAllId/lists', given, { workspaceAllId })
  const list = { listAllId: id as number }
  // Asked in the session of Jonas, because the access needs the uuid, the assignment the id, and
  // the last check the name.
  const {
    uuid: userUUID,
    id: userId,
    displayname,
  } = await app.signIn(app.signInSample('jonas'))('GET auth/currentuser')
  const access = { uuid: createUUID(), userUUID, roleId: 'workspaceUser' }
  // Jonas joins the workspace before the task is assigned to him.
  await ask('POST workspaces/:workspaceAllId/accesses', access, { workspaceAllId })
  const elements = await ask('GET lists/:listAllId/elements', list)
  // Found by role and not by position, so the order of the elements does not matter.
  const people = elements.find(({ resourceRole }) => resourceRole === 'assignments') as ListElement
  const title = elements.find(({ isPrimary }) => isPrimary) as ListElement
  const task = { ...toValue(`${title.uuid}_text`, 'Paint'), ...toValue(`${people.uuid}_persons`, [userId]) }
  await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...task }, list)
  // The board's columns come from the assignments, so the name of Jonas has to appear even for a
  // guest.
  const settings = { sortByX: people.shortId, sortByY: null }
  const board = { uuid: createUUID(), type: viewTypes.KANBAN, name: 'Who', isPublic: true, settings }
  const { shortId: view } = await ask('POST lists/:listAllId/views', board, list)
  await ask('PUT lists/:listAllId/publish', { roleId: 'readOnlyListUser' }, list)

  // Nobody is signed in here, and the view is picked by its short id in the address.
  const page = await app.visitAs(undefined, `/c/${shortId}?v=${view}`)
  await page.getByText('Paint').waitFor()
  // Looks inside the cells of the board, so the same name elsewhere on the page would not do.
  await page
    .locator('[data-cell]')
    .getByText(displayname as string)
    .first()
    .waitFor()
})
