/*
 * Builds a three-level tree of entries on the server, then has a browser user compose a formula
 * field that adds an entry's own hours to the sum of the same formula over the entries below it.
 * The tree's root cell is the one number watched: it shows whether a change further down has
 * travelled up through each level. The steps share one list and build on each other, so every
 * expected number depends on the changes made before it. A second user ticks an entry, and the
 * first then edits one while cut off.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openApp } from './testing'

async function openTree() {
  const app = await openApp()
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Team' })).id
  const { id: listAllId, shortId } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Works', resourceType: 'taskList' },
    { workspaceAllId },
  )
  const list = { listAllId }
  const typeOf = (name: FieldTypeName) => elementcategoriesByName[name].id
  // The id is chosen here rather than read from the answer, so the key of the value,
  // `${hours}_number`, is known without a search.
  const hours = createUUID()
  const given = { uuid: hours, name: 'Hours', elementcategory: typeOf('Number') }
  const fields = await ask('POST lists/:listAllId/elements', [given], list)
  const find = (name: FieldTypeName) => fields.find(({ elementcategory }) => elementcategory === typeOf(name))?.uuid
  const create = async (name: string, number: number, below: string[] = []) => {
    const values = {
      ...toValue(`${find('Textfield')}_text`, name),
      ...toValue(`${hours}_number`, number),
      ...toValue(`${find('Subentries')}_references`, below),
    }
    const uuid = createUUID()
    await ask('POST lists/:listAllId/entries', { uuid, ...values }, list)
    return uuid
  }
  // Entries are made from the bottom up, because each one names the ids below it and these must
  // exist by then. The hours are 3 under 4 under 1.
  const leaf = await create('Leaf', 3)
  const branch = await create('Branch', 4, [leaf])
  const tree = await create('Tree', 1, [branch])
  const jonas = await app.signIn(app.signInSample('jonas'))('GET auth/currentuser')
  const access = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listAdmin' }
  await ask('POST lists/:listAllId/accesses', access, list)
  const cellOf = (page: Page, entry: string, field: string) =>
    page.locator(`[entry-uuid="${entry}"][data-column="${field}"]`).filter({ visible: true })
  // Asks the server anew, as a field added in the browser is not among the `fields` fetched while
  // the list was set up.
  const findField = async (name: string) =>
    (await ask('GET lists/:listAllId/elements', list)).find(field => field.name === name)?.uuid as string
  return { app, hours, leaf, branch, tree, cellOf, findField, path: `/c/${shortId}` }
}

test('the open hours of a tree are typed as a formula, and follow what others tick and what was changed offline', async () => {
  const { app, path, hours, leaf, branch, tree, cellOf, findField } = await openTree()
  const page = await app.visit(path, { viewport: { width: 2000, height: 900 } })
  const dialog = page.getByRole('dialog')
  const button = (name: string) => dialog.getByRole('button', { name, exact: true })
  const option = (name: string) => dialog.getByRole('option', { name, exact: true }).last()
  const editor = dialog.getByRole('textbox', { name: 'Formula' })

  await page.getByRole('main').getByRole('button', { name: 'More', exact: true }).click()
  await page.getByText('Icon and settings').click()
  await button('Fields').click()
  await button('Add field').click()
  await dialog.getByRole('option', { name: /^Number formula/ }).click()
  await dialog.getByRole('textbox', { name: 'Name' }).fill('Open hours')
  await editor.waitFor()
  await button('Insert data').click()
  await option('Hours').click()
  await button('Add field').click()

  // Now that there is one, it can be summed up over the entries below.
  await button('Open hours').click()
  await editor.click()
  // The editor already holds the Hours field. With the caret at its end, the plus and the sum are
  // appended instead of landing before or inside it.
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' + ')
  await button('Insert data').click()
  await option('Sum').click()
  await dialog.getByLabel('Their field').click()
  await option('Open hours').click()
  await dialog.getByLabel('Filter', { exact: true }).click()
  await button('Add term').click()
  await dialog.getByRole('option', { name: /^Status/ }).click()
  await dialog.getByRole('button', { name: 'To do' }).last().click()
  await page.keyboard.press('Escape')
  await button('OK').click()
  await editor.getByText('Sum: ').waitFor()
  await button('Back').click()
  await button('Open hours').waitFor()
  await page.keyboard.press('Escape')

  const open = await findField('Open hours')
  // An empty cell reads as 0, so polling simply goes on until the formula has a value.
  const readTree = async (on: Page) => Number(await cellOf(on, tree, open).textContent())
  // Leaf gives 3, Branch 4 + 3 = 7, Tree 1 + 7 = 8.
  await expect.poll(() => readTree(page)).toBe(8)

  const other = await app.visitAs('jonas', path, { viewport: { width: 2000, height: 900 } })
  await other.locator(`[entry-uuid="${leaf}"]`).getByRole('checkbox', { name: /done/i }).first().click()
  // The done leaf no longer passes the To do filter: 1 + 4 = 5.
  await expect.poll(() => readTree(page)).toBe(5)

  app.faults.cut(true)
  await cellOf(page, branch, hours).dblclick()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('10')
  await page.keyboard.press('Enter')
  // The edited cell must show 10 first. Otherwise the single read below could see 5 merely because
  // the edit had not happened yet.
  await expect.poll(() => cellOf(page, branch, hours).textContent()).toContain('10')
  expect(await readTree(page)).toBe(5)
  app.faults.cut(false)
  // Once the connection is back the edit counts for both users: 1 + 10 = 11, with the leaf still
  // left out.
  await expect.poll(() => readTree(page)).toBe(11)
  await expect.poll(() => readTree(other)).toBe(11)
})
