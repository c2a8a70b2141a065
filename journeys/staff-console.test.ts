/*
 * Staff work in the console under /admin, and what they do is checked from the side of the people
 * it concerns. The first test moves a workspace and a person through the pages, then asks the API
 * as those two whether they are in the other organization. The second makes a theme in one browser
 * and looks for it in the gallery of another, while noting which files of the console each of them
 * requests. Each test opens an app of its own, so neither depends on what the other leaves behind.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openApp } from './testing'

/** An orange square. */
const picture = {
  name: 'orange.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAgAAAAICAIAAABLbSncAAAACXBIWXMAAAPoAAAD6AG1e1JrAAAAEUlEQVQImWPYEsyFFTEMLQkA1c5EQYpWzfcAAAAASUVORK5CYII=',
    'base64',
  ),
}
/**
 * Looks only inside the confirmation, as the page behind it can have a button of the same name:
 * "Transfer" is both in the row and in the dialog.
 */
const answer = (page: Page, name: string) => page.getByRole('alertdialog').getByRole('button', { name }).click()

test('staff find an organization by an address, and move a workspace and a person into it', async () => {
  const { visit, signIn, signInSample } = await openApp()
  const mara = signIn()
  const jonas = signIn(signInSample('jonas'))
  const amira = signIn(signInSample('amira'))
  const { id: workspaceId = 0 } = await mara('POST workspaces', { name: 'Posters' })
  // Jonas's organization is the goal of both moves: Mara's workspace first, then Amira. Its id is
  // what their own answers are compared with.
  const { organizationId } = await jonas('GET auth/currentuser')

  const page = await visit('/admin/organizations')
  const main = page.getByRole('main')
  await main.getByPlaceholder('Email address of a user').fill('jonas@example.org')
  await page.keyboard.press('Enter')
  await main.getByText('Jonas Weber (jonas@example.org)').click()
  await main.getByText('Transfer workspaces to this organization').click()
  await main.getByPlaceholder('Email address of the user').fill('mara@example.org')
  await page.keyboard.press('Enter')
  // The search is for a person, who may have several workspaces, each with its own button. The row
  // is picked by the name given above.
  await main.locator('.ui-row', { hasText: 'Posters' }).getByRole('button', { name: 'Transfer', exact: true }).click()
  await answer(page, 'Transfer')
  await main.getByText('In this organization').waitFor()
  await expect
    .poll(() => mara('GET workspaces/:workspaceAllId', { workspaceAllId: workspaceId }))
    .toMatchObject({ organizationId })

  await main.getByRole('button', { name: 'Organization Members' }).click()
  await main.getByText('Transfer users to this organization').click()
  await main.getByPlaceholder('Email address of the user').fill('amira@example.org')
  await page.keyboard.press('Enter')
  // No row is picked here, as a whole address is expected to find one person. With two buttons the
  // click would throw.
  await main.getByRole('button', { name: 'Transfer', exact: true }).click()
  await answer(page, 'Transfer')
  // The other page shows it without having been loaded anew.
  await main.getByText('2 Members').waitFor()
  // Asked with the session she had before the move, so she need not sign in again to belong to the
  // new organization.
  await expect.poll(() => amira('GET auth/currentuser')).toMatchObject({ organizationId })
})

test('a theme that staff make is in everybody’s gallery, and nobody else loads the console', async () => {
  const { visitAs } = await openApp()
  const consoleFiles = { mara: [] as string[], jonas: [] as string[] }
  // The listener is added in the callback, not to the page that is returned, because the requests
  // made while the page loads would be over by then.
  const open = (name: 'mara' | 'jonas', path: string) =>
    visitAs(name, path, {}, async page => {
      page.on('request', request => {
        if (/\/console-(states|frame)/.test(request.url())) consoleFiles[name].push(request.url())
      })
    })
  const page = await open('mara', '/admin/backgrounds')
  await page.getByRole('button', { name: 'New: Themes' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.locator('input[type=file]').first().setInputFiles(picture)
  await dialog.getByAltText('Background Image').waitFor()
  await dialog.getByRole('button', { name: 'Create' }).click()
  await page.getByRole('button', { name: 'Themes 4' }).waitFor()

  // He goes to a page of the console itself. Even so, he must get the refusal without any of the
  // console's files being fetched.
  const other = await open('jonas', '/admin/retention')
  await other.getByRole('heading', { name: 'No access' }).waitFor()
  await other.getByRole('button', { name: 'Settings' }).click()
  await other.getByRole('dialog').getByText('Appearance').click()
  const tile = other.getByRole('button', { name: 'Themes 4' })
  await tile.waitFor()
  // The computed value has the form url("a.png"). Cutting 5 characters from the front and 2 from
  // the end leaves a.png; this holds for a single image only. The request goes out with the
  // cookies of his browser, so the status tells whether he himself may load the picture.
  const address = (await tile.evaluate(element => getComputedStyle(element).backgroundImage)).slice(5, -2)
  expect((await other.request.get(address)).status()).toBe(200)
  // Mara's requests prove that the pattern still fits the names of the files. Without that, the
  // empty list for Jonas would hold even if they had been renamed. His is compared as a list, so a
  // failure shows the addresses.
  expect([consoleFiles.mara.length > 0, consoleFiles.jonas]).toEqual([true, []])
})
