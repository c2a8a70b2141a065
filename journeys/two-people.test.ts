/** Two people work in one list, with and without a connection, wherever their stores run. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { openApp } from './testing'

const wide = { viewport: { width: 1600, height: 900 } }

/** The table as people handle it: a row is known by its title, a cell by what stands in it. */
const tableOf = (page: Page) => {
  const row = (title: string) => page.getByRole('row').filter({ hasText: title })
  const cell = (title: string, text: string) => row(title).getByRole('gridcell', { name: text, exact: true })
  return {
    row,
    cell,
    async write(title: string, before: string, field: string, text: string) {
      await row(title).getByText(before, { exact: true }).click()
      await page.getByRole('textbox', { name: field }).fill(text)
      await page.keyboard.press('Enter')
    },
  }
}

test('two people work in one list, whichever thread keeps the store', { timeout: 1_200_000 }, async () => {
  const inPlace = (place: string) =>
    workTogether(place).catch(cause => {
      throw new Error(`The store runs in: ${place}`, { cause })
    })
  await Promise.all(['shared', 'dedicated', 'page'].map(inPlace))
})

async function workTogether(place: string): Promise<void> {
  const data = await mkdtemp(join(tmpdir(), 'tavrik-two-people-'))
  onTestFinished(() => rm(data, { recursive: true }))
  const app = await openApp({ data })
  const enter = async (name: 'mara' | 'jonas') => {
    const page = await app.visitAs(name, '/', { ...wide, withServiceWorker: name === 'mara' }, page =>
      page.addInitScript(place => localStorage.setItem('tavrik-sdk-thread', place), place),
    )
    await page.getByRole('main').getByRole('link', { name: 'Rebrand' }).click()
    await tableOf(page).row('Shelf audit').waitFor()
    return page
  }
  const mara = await enter('mara')
  const jonas = await enter('jonas')
  const here = tableOf(mara)
  const there = tableOf(jonas)

  // Each sees what the other does, as it comes.
  await here.write('Shelf audit', '€ 900.00', 'Budget', '950')
  await there.cell('Shelf audit', '€ 950.00').waitFor()
  await there.write('Bird illustrations', 'Bird illustrations, second set', 'Title', 'Bird illustrations, third set')
  await here.row('Bird illustrations, third set').waitFor()
  await there.row('Teaser page').getByRole('checkbox', { name: 'Approved' }).click()
  await here.row('Teaser page').getByRole('checkbox', { name: 'Approved', checked: true }).waitFor()

  // Without a connection everything goes on, also after the page was loaded anew.
  const copies = () =>
    mara.evaluate(async () =>
      Object.values(await tavrik.getActiveListSynchronizations()).map(copy => copy?.wasSynchronizedAtLeastOnce),
    )
  await expect.poll(async () => [...new Set(await copies())]).toEqual([true])
  await mara.evaluate(async () => void (await navigator.serviceWorker.ready))
  app.faults.cut(true)
  await here.write('Shelf audit', '€ 950.00', 'Budget', '975')
  await mara.getByText('1 change will be sent').waitFor()
  await mara.reload()
  await here.cell('Shelf audit', '€ 975.00').waitFor()
  await mara
    .getByRole('main')
    .getByRole('button', { name: /^New (entry|task)/ })
    .click()
  // Nobody waits for the field before he types.
  await mara.keyboard.type('Thank the neighbours')
  await expect.poll(() => mara.getByRole('textbox', { name: 'Title' }).inputValue()).toBe('Thank the neighbours')
  await mara.keyboard.press('Enter')
  await here.row('Thank the neighbours').waitFor()
  app.faults.cut(false)
  await there.cell('Shelf audit', '€ 975.00').waitFor()
  await there.row('Thank the neighbours').waitFor()

  // What was done can be taken back.
  await here.write('Interviews with regulars', '18', 'Hours', '20')
  await there.cell('Interviews with regulars', '20').waitFor()
  await mara.keyboard.press('Control+z')
  await there.cell('Interviews with regulars', '18').waitFor()

  // But for what somebody else has made of it since.
  await here.write('Interviews with regulars', '18', 'Hours', '21')
  await there.write('Interviews with regulars', '21', 'Hours', '25')
  await here.cell('Interviews with regulars', '25').waitFor()
  await mara.keyboard.press('Control+z')
  await mara.getByText('Somebody else has changed “Interviews with regulars”').waitFor()
  await there.write('Interviews with regulars', '25', 'Hours', '18')
  await here.cell('Interviews with regulars', '18').waitFor()

  // What the server refuses is kept until somebody decides.
  const drop = mara.getByRole('button', { name: 'Drop' })
  const refuse = async (hours: [before: string, after: string]) => {
    app.faults.refuseNext('PUT lists/:listAllId/entries/:entryAllId', 'API_LIMIT_EXCEEDED')
    await here.write('Interviews with regulars', hours[0], 'Hours', hours[1])
    await drop.waitFor()
  }
  await refuse(['18', '30'])
  await mara.getByRole('button', { name: 'Try again' }).click()
  await there.cell('Interviews with regulars', '30').waitFor()
  // The notice of the first refusal leaves when the answer has come here too.
  await expect.poll(() => drop.count()).toBe(0)
  await refuse(['30', '40'])
  await drop.click()
  await here.cell('Interviews with regulars', '30').waitFor()
  await expect.poll(() => drop.count()).toBe(0)
}
