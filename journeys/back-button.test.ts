/*
 * Walks through the app on a phone and checks after each visit that Back leads where a person
 * expects. Lists, entries and views are made over the API, while sheets are opened by taps. One
 * page serves the whole test, so its history grows from part to part, and each part has to end at
 * `/home` or on the step where it began. Waiting for a sheet to be detached, or for the Create
 * button, keeps the next Back from coming too early.
 */
import { expect, test } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openApp } from './testing'

test('on a phone Back closes the front sheet first, and takes one press a screen whatever sheets were open there', async () => {
  const app = await openApp()
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Home' })).id
  const errands = { name: 'Errands', resourceType: 'taskList' } as const
  const { id, shortId } = await ask('POST workspaces/:workspaceAllId/lists', errands, { workspaceAllId })
  const page = await app.visit('/home', 'phone')
  const sheet = page.getByRole('dialog')
  const create = page.getByRole('navigation').getByRole('button', { name: 'Create' })

  await create.tap()
  await sheet.waitFor()
  await page.goBack()
  await sheet.waitFor({ state: 'detached' })
  expect(new URL(page.url()).pathname).toBe('/home')

  // Whoever reads one chat after the other comes back to all of them.
  await page.getByRole('navigation').getByRole('button', { name: 'Chats' }).tap()
  await sheet.getByRole('link', { name: /^Errands/ }).waitFor()
  const readStep = () => page.evaluate(() => JSON.stringify(history.state))
  // The history state with just the list of chats open, as the measure for both ways of leaving a
  // chat.
  const step = await readStep()
  // Once by Back and once by the Close button of the front sheet, which is the last in the
  // document.
  for (const leave of [() => page.goBack(), () => sheet.last().getByRole('button', { name: 'Close' }).tap()]) {
    await sheet.getByRole('link', { name: /^Errands/ }).tap()
    await expect.poll(() => sheet.count()).toBe(2)
    await leave()
    await expect.poll(() => sheet.count()).toBe(1)
    // Closing must return to the very step of the chat list. A step left behind would take one
    // more Back further down.
    await expect.poll(readStep).toBe(step)
  }
  await page.goBack()
  await sheet.waitFor({ state: 'detached' })

  // A sheet from which the next screen is opened leaves no step behind.
  await page.getByRole('navigation').getByRole('button', { name: 'Menu' }).tap()
  await sheet.getByRole('treeitem', { name: 'Errands' }).tap()
  await page.waitForURL(/errands$/)
  await sheet.waitFor({ state: 'detached' })
  await page.goBack()
  await create.waitFor()
  expect(new URL(page.url()).pathname).toBe('/home')

  // Nor does an entry that was closed.
  const list = { listAllId: id as number }
  const fields = await ask('GET lists/:listAllId/elements', list)
  const title = fields.find(({ resourceRole }) => resourceRole === 'title')?.uuid
  await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...toValue(`${title}_text`, 'Buy milk') }, list)
  const lines = { uuid: createUUID(), name: 'Lines', type: viewTypes.LIST }
  const view = await ask('POST lists/:listAllId/views', lines, list)
  // A full load on top of `/home`, so a single Back from the list has to reach it.
  await page.goto(`${app.url}/c/${shortId}/errands?v=${view.shortId}`)
  await page.getByRole('link', { name: 'Buy milk' }).tap()
  await sheet.getByRole('button', { name: 'Close' }).tap()
  await page.waitForURL(/errands\?/)
  await sheet.waitFor({ state: 'detached' })
  await page.goBack()
  await create.waitFor()
  expect(new URL(page.url()).pathname).toBe('/home')

  // Nor in a personal view. A browser that doesn't tell where it was before has the view twice, but never the entry.
  const personal = await ask('POST users/me/views', { uuid: createUUID(), name: 'All', type: viewTypes.USER_ALL })
  for (const steps of [1, 2]) {
    // Init scripts run in documents loaded afterwards and stay for the page, so the second round
    // alone goes without the Navigation API.
    if (steps === 2) await page.addInitScript(() => Reflect.deleteProperty(globalThis, 'navigation'))
    await page.goto(`${app.url}/home`)
    await page.goto(`${app.url}/u/${personal.shortId}`)
    await page.getByRole('link', { name: 'Buy milk' }).tap()
    await sheet.waitFor()
    await page.goBack()
    await page.waitForURL(`**/u/${personal.shortId}`)
    // One press with that API, two without, as the view is then in the history twice.
    for (let step = 0; step < steps; step++) await page.goBack()
    await create.waitFor()
    expect(new URL(page.url()).pathname).toBe('/home')
  }
})
