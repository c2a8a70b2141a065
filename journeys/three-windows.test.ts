/*
 * Follows one task title through three pages: two windows in one browser context and one page of
 * Jonas. The list, its entry and his access are made through the API before any page opens. A
 * rename and its undo in the first window have to reach the other two. Then his role is lowered
 * while his page stays open, and what he clicks and types after that must neither open the title
 * field nor leave anything in the queue.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openApp } from './testing'

/**
 * Exact, because a loose match for "Milk" would also find "Oat milk", and the wait after the undo
 * would end too early.
 */
const cell = (page: Page, text: string) => page.getByRole('gridcell').getByText(text, { exact: true })

test('a change and its undo show in a second window and to a second person, whose role then goes on the open screen', async () => {
  const app = await openApp()
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Team' })).id
  const { id, shortId } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Tasks', resourceType: 'taskList' },
    { workspaceAllId },
  )
  const list = { listAllId: id as number }
  const [title] = await ask('GET lists/:listAllId/elements', list)
  await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...toValue(`${title?.uuid}_text`, 'Milk') }, list)
  const access = {
    uuid: createUUID(),
    userUUID: (await app.signIn(app.signInSample('jonas'))('GET auth/currentuser')).uuid,
  }
  await ask('POST lists/:listAllId/accesses', { ...access, roleId: 'listUser' }, list)

  const path = `/c/${shortId}/tasks`
  const mara = await app.visit(path)
  const jonas = await app.visitAs('jonas', path)
  await cell(mara, 'Milk').waitFor()
  // A page of the same context shares its cookies and storage, as a second window does.
  const beside = await mara.context().newPage()
  await beside.goto(app.url + path)
  const showEverywhere = (text: string) => Promise.all([mara, beside, jonas].map(page => cell(page, text).waitFor()))
  await showEverywhere('Milk')

  await cell(mara, 'Milk').click()
  await mara.getByRole('textbox', { name: title?.name }).fill('Oat milk')
  await mara.keyboard.press('Enter')
  await showEverywhere('Oat milk')
  await mara.keyboard.press('ControlOrMeta+z')
  await showEverywhere('Milk')

  const add = jonas.getByRole('main').getByRole('button', { name: /^New (task|entry|item)/i })
  // The button has to be there first, or its absence after the change of role would prove nothing.
  await add.waitFor()
  await ask(
    'PUT lists/:listAllId/accesses/:accessAllId',
    { roleId: 'readOnlyListUser' },
    { ...list, accessAllId: access.uuid },
  )
  await add.waitFor({ state: 'detached' })
  await cell(jonas, 'Milk').click()
  await jonas.keyboard.type('x')
  await jonas.keyboard.press('Delete')
  // Of the row: whoever may only read has opened its entry by that click, which has one, too.
  await jonas.getByRole('grid').getByRole('checkbox', { name: 'Done' }).click({ force: true })
  expect(await jonas.getByRole('textbox', { name: title?.name }).count()).toBe(0)
  // What the page keeps by itself, such as the lists seen last, may still be on its way.
  await expect.poll(() => jonas.evaluate(() => tavrik.isQueueEmpty())).toBe(true)
})
