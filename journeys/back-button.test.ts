import { expect, test } from 'vitest'
import { openApp } from './testing'

test('on a phone Back closes the front sheet first, and takes one press a screen whatever sheets were open there', async () => {
  const app = await openApp()
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Home' })).id as number
  const errands = { name: 'Errands', resourceType: 'taskList' } as const
  await ask('POST workspaces/:workspaceAllId/lists', errands, { workspaceAllId })
  const page = await app.visit('/home', 'phone')
  const sheet = page.getByRole('dialog')
  const create = page.getByRole('navigation').getByRole('button', { name: 'Create' })

  await create.tap()
  await sheet.waitFor()
  await page.goBack()
  await sheet.waitFor({ state: 'detached' })
  expect(new URL(page.url()).pathname).toBe('/home')

  // A sheet from which the next screen is opened leaves no step behind.
  await page.getByRole('navigation').getByRole('button', { name: 'Folders' }).tap()
  await sheet.getByRole('treeitem', { name: 'Errands' }).tap()
  await page.waitForURL(/errands$/)
  await sheet.waitFor({ state: 'detached' })
  await page.goBack()
  await create.waitFor()
  expect(new URL(page.url()).pathname).toBe('/home')
})
