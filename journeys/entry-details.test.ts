/** What is typed in the details of an entry is stored, whichever way they are left, and others see it. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { openApp } from './testing'

const wide = { viewport: { width: 1600, height: 900 } }
const details = (page: Page) => page.locator('.tavrik-entry-details')
const field = (page: Page, name: string) =>
  details(page).locator('.ui-property').filter({ hasText: name }).getByRole('textbox')

test('an entry is changed in its details, and left in every way', async () => {
  const data = await mkdtemp(join(tmpdir(), 'tavrik-entry-details-'))
  onTestFinished(() => rm(data, { recursive: true }))
  const app = await openApp({ data })
  const mara = await app.visit('/', wide)
  await mara.getByRole('main').getByRole('link', { name: 'Rebrand' }).click()
  const row = (title: string) => mara.getByRole('row').filter({ hasText: title })
  await row('Shelf audit').waitFor()
  const list = mara.url()
  const open = async (title: string) => {
    const uuid = await row(title).getAttribute('data-key')
    await mara.goto(`${list}/i/${uuid}`)
    await details(mara).locator('h1, .tavrik-entry-title').filter({ hasText: title }).first().waitFor()
  }
  await open('Shelf audit')
  const jonas = await app.visitAs('jonas', new URL(mara.url()).pathname, wide)
  const type = async (text: string) => {
    await field(mara, 'Budget').click()
    await mara.keyboard.type(text)
  }
  const seesBudget = (text: string) => expect.poll(() => field(jonas, 'Budget').inputValue()).toBe(text)

  await type('951')
  await details(mara).getByRole('button', { name: 'Next', exact: true }).click()
  await details(mara).getByText('Interviews with regulars').waitFor()
  await seesBudget('€ 951.00')

  await details(mara).getByRole('button', { name: 'Previous', exact: true }).click()
  await details(mara).getByText('Shelf audit').waitFor()
  await type('952')
  await mara.goBack()
  await details(mara).getByText('Interviews with regulars').waitFor()
  await seesBudget('€ 952.00')

  // Beside the list it stays open; in front of it a press elsewhere closes it.
  await open('Shelf audit')
  await details(mara).getByRole('button', { name: 'Show in front of the page' }).click()
  await type('953')
  await mara.mouse.click(5, 450)
  await details(mara).waitFor({ state: 'detached' })
  await seesBudget('€ 953.00')

  // A colleague's tick that has arrived outlasts the item that is added next, and takes no focus away.
  await open('Shelf audit')
  await details(mara).getByPlaceholder('New item…').fill('Count the shelves')
  await mara.keyboard.press('Enter')
  await details(jonas).getByRole('checkbox', { name: 'Count the shelves' }).click()
  await details(mara).getByRole('checkbox', { name: 'Count the shelves', checked: true }).waitFor()
  await mara.keyboard.type('Thank the shops')
  await mara.keyboard.press('Enter')
  await details(jonas).getByRole('checkbox', { name: 'Thank the shops' }).waitFor()
  await details(jonas).getByRole('checkbox', { name: 'Count the shelves', checked: true }).waitFor()

  // Whoever names one after the other assigns each, also before the search is there.
  await open('Tone of voice')
  await details(mara).getByRole('button', { name: 'Assign somebody' }).click()
  await mara.keyboard.type('amira\ntomasz\n')
  const assigned = details(mara).locator('.tavrik-persons-row__person')
  await expect.poll(() => assigned.allInnerTexts()).toEqual(['Amira Haddad', 'Tomasz Zieliński'])
})
