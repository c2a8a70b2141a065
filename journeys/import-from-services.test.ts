import type { Page } from 'playwright'
import { test } from 'vitest'
import { openServices } from '../server/exchange/services/testing'
import { openApp } from './testing'

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()

test('lists come over from each service, and a toast counts them', async () => {
  await openServices()
  const app = await openApp()
  await app.signIn()('POST workspaces', { name: 'Kitchen' })
  const page = await app.visit('/home')
  async function choose(importer: string, asksForFolder = true): Promise<void> {
    await page.getByRole('navigation').getByRole('button', { name: 'Create' }).first().click()
    await page.getByRole('button', { name: /^Import / }).click()
    await page.getByRole('dialog').getByRole('button', { name: importer, exact: true }).click()
    if (asksForFolder) await press(page, 'Choose')
  }
  async function importAll(button: string, count: number): Promise<void> {
    await press(page, button)
    await page.getByText(`Imported: ${count} / ${count}`).waitFor()
    await press(page, 'OK')
  }

  // On a slow machine the press is too old for a window by then.
  await page.addLocatorHandler(page.getByRole('button', { name: 'Open the window' }), button => button.click())

  await choose('Trello')
  await page.getByRole('checkbox', { name: 'Tea' }).check()
  await importAll('Import one list', 1)
  await choose('Asana')
  await page.getByRole('dialog').getByRole('button', { name: 'Tea' }).click()
  await importAll('Import one list', 1)
  await choose('Microsoft To Do', false)
  await press(page, 'Choose all')
  await importAll('Import 2 lists', 2)

  await choose('Trello')
  await page.getByRole('link', { name: /^Imported / }).click()
  await page.getByText('Card 0').first().waitFor()
})
