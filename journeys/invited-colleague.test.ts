/** The first day of somebody whom a colleague has invited to a project while registering. */
import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { registerAnja } from '../server/accounts/testing'
import { findRefusals } from './offered/press'
import { openApp } from './testing'

test('an invited colleague writes a task, makes what they need and copies what is there, and nothing is refused', async () => {
  const app = await openApp()
  const jonas = await app.signIn(app.signInSample('jonas'))('GET auth/currentuser')
  const { ask } = await registerAnja(app)
  const workspaceAllId = (await ask('POST workspaces', { name: 'Projects' })).id
  const project = { name: 'Gift boxes', resourceType: 'project' } as const
  const { id, shortId } = await ask('POST workspaces/:workspaceAllId/lists', project, { workspaceAllId })
  const { organizationId } = await ask('GET auth/currentuser')
  const invited = { email: 'jonas@example.org', name: jonas.fullname, roleId: 'organizationUser' }
  await ask('POST organizations/:organizationId/members/invites', invited, { organizationId: organizationId as number })
  await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID: jonas.uuid }, { listAllId: id })

  const refusals: string[] = []
  const page = await app.visitAs('jonas', `/c/${shortId}`, {}, async page => {
    // Requests of a worker that pages share are not to be seen from here.
    await page.addInitScript(() => localStorage.setItem('tavrik-sdk-thread', 'page'))
    page.on('response', async response => void refusals.push(...(await findRefusals(response))))
  })
  const sidebar = page.getByRole('navigation')
  async function writeName(dialog: string, name: string): Promise<void> {
    const field = page.getByRole('dialog', { name: dialog }).getByLabel('Name')
    await field.fill(name)
    await field.press('Enter')
  }
  const isMade = (made: string) => sidebar.getByRole('treeitem', { name: made, exact: true }).waitFor()
  async function create(kind: string): Promise<void> {
    await sidebar.getByRole('button', { name: 'Create', exact: true }).first().click()
    await page
      .getByRole('dialog')
      .getByRole('button', { name: new RegExp(`^${kind} `) })
      .click()
  }

  await sidebar.getByRole('button', { name: 'New task' }).click()
  await page.getByRole('textbox', { name: 'Task' }).fill('Buy ribbon')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Buy ribbon' }).waitFor()

  await create('Project')
  await page.getByRole('dialog').getByText('New folder').click()
  await writeName('New folder', 'Workshop')
  await page.getByRole('dialog').getByText('Nobody else belongs to “Workshop”').waitFor()
  await writeName('New project', 'Ribbons')
  await isMade('Ribbons')
  await create('Form')
  await writeName('New form', 'Orders')
  await isMade('Orders')
  await create('Document')
  await writeName('New document', 'Ideas')
  await isMade('Ideas')

  await sidebar.getByRole('treeitem', { name: 'Gift boxes' }).click({ button: 'right' })
  await page.getByText('Duplicate', { exact: true }).click()
  await page.getByRole('button', { name: 'Duplicate', exact: true }).click()
  await isMade('Copy of Gift boxes')
  await page.goto(`${app.url}/templates`)
  await page.getByRole('link', { name: 'Marketing and sales' }).click()
  await page.getByRole('link', { name: 'Sales pipeline' }).click()
  await page.getByRole('button', { name: 'Use template' }).click()
  await isMade('Sales pipeline')
  expect(refusals).toEqual([])
})
