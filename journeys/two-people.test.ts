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

/** Both have the same table open. */
async function openTeam(place: string) {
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
  const copies = () =>
    mara.evaluate(async () =>
      Object.values(await tavrik.getActiveListSynchronizations()).map(copy => copy?.wasSynchronizedAtLeastOnce),
    )
  return {
    app,
    mara,
    here: tableOf(mara),
    there: tableOf(jonas),
    /** Then Mara can go on without a connection. */
    hasCopies: () => expect.poll(async () => [...new Set(await copies())]).toEqual([true]),
    /** What Jonas has written is on the server. */
    isSent: () => expect.poll(() => jonas.evaluate(() => tavrik.isQueueEmpty())).toBe(true),
  }
}

async function workTogether(place: string): Promise<void> {
  const { app, mara, here, there, hasCopies } = await openTeam(place)

  // Each sees what the other does, as it comes.
  await here.write('Shelf audit', '€ 900.00', 'Budget', '950')
  await there.cell('Shelf audit', '€ 950.00').waitFor()
  await there.write('Bird illustrations', 'Bird illustrations, second set', 'Title', 'Bird illustrations, third set')
  await here.row('Bird illustrations, third set').waitFor()
  await there.row('Teaser page').getByRole('checkbox', { name: 'Approved' }).click()
  await here.row('Teaser page').getByRole('checkbox', { name: 'Approved', checked: true }).waitFor()

  // Without a connection everything goes on, also after the page was loaded anew.
  await hasCopies()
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

test('what two people write in one cell stays, although one of them has no connection', async () => {
  // Playwright cuts off pages, and no shared workers.
  const { mara, here, there, hasCopies, isSent } = await openTeam('page')
  await hasCopies()
  const audit = 'Shelf audit in six shops'
  await mara.context().setOffline(true)
  await here.write(audit, audit, 'Title', `${audit} on Monday`)
  await here.write('Teaser page', 'Teaser page', 'Title', 'Teaser of May')
  await there.write(audit, audit, 'Title', 'Shelf audit with Folke in six shops')
  await there.write('Teaser page', 'Teaser page', 'Title', 'Landing page')
  await here.row('Teaser of May').waitFor()
  await there.row('Landing page').waitFor()
  await isSent()
  await mara.context().setOffline(false)
  for (const table of [there, here]) {
    await table.row('Shelf audit with Folke in six shops on Monday').waitFor()
    await table.row('Landing page / Teaser of May').waitFor()
  }

  // One word is one value: the later stays, and whoever wrote that can copy the other.
  const both = 'Landing page / Teaser of May'
  await there.write(both, both, 'Title', 'Teaser')
  await here.row('Teaser').getByText('Teaser', { exact: true }).waitFor()
  await mara.context().setOffline(true)
  await here.write('Teaser', 'Teaser', 'Title', 'Film')
  await there.write('Teaser', 'Teaser', 'Title', 'Poster')
  await here.row('Film').waitFor()
  await there.row('Poster').waitFor()
  await isSent()
  await mara.context().setOffline(false)
  await there.row('Film').waitFor()
  await mara.getByText('replaced what somebody else wrote there meanwhile: Poster').waitFor()
})
