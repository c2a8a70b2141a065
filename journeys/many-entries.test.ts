/** One change of many entries that a filter has found. */
import { chunk } from 'es-toolkit'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { keepOffline } from '../bench/reads/app'
import { openList } from '../server/lists/testing'
import { browser, client, maxTestWaitMs, tokenCookieFor } from './testing'

async function choose(page: Page, opener: string | RegExp, option: string): Promise<void> {
  await page.getByRole('button', { name: opener }).first().click()
  await page.getByRole('option', { name: option }).click()
}

/** As many tasks in progress, and three times as many that are not. */
async function openTasks(onTestFinished: (end: () => Promise<void>) => void, count: number) {
  const { ask, listId, list, field, stages, url, signInSample, runtime } = await openList({ client })
  const act = runtime.actAs({ user: await ask('GET auth/currentuser') })
  const [todo, doing, done] = stages
  const keys = { title: `${field('title').uuid}_text`, stage: `${field('stage').uuid}_categories` } as const
  const entries = Array.from({ length: count * 4 }, (_, index) => ({
    uuid: crypto.randomUUID(),
    ...toValue(keys.title, `Task ${index}`),
    ...toValue(keys.stage, [index % 4 ? todo : doing]),
  }))
  for (const some of chunk(entries, 10_000)) await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries: some })

  const context = await browser.newContext({ locale: 'en', viewport: { width: 1600, height: 900 } })
  onTestFinished(() => context.close())
  context.setDefaultTimeout(maxTestWaitMs)
  await context.addCookies([tokenCookieFor(url, signInSample('mara'))])
  const page = await context.newPage()
  const { shortId } = await ask('GET lists/:listAllId', list)
  await page.goto(`${url}/c/${shortId}/tasks`)
  await page.getByRole('row').filter({ hasText: 'Task 4' }).first().waitFor()

  return {
    page,
    listId,
    /** How many tasks the server has to do, in progress and done. */
    async countStages() {
      const numbers = [todo, doing, done].map(async stage => {
        const isThis = { elementId: field('stage').id, modus: 'equals', filterCategories: [stage] } as const
        const filter = { AND: { TERMS: [isThis] } }
        return (await ask('POST lists/:listAllId/entries/filter/total', { filter }, list)).filteredTotal
      })
      return Promise.all(numbers)
    },
    async finishAllButTwo() {
      await page.getByRole('button', { name: 'Filter' }).click()
      await choose(page, 'Add term', 'Status')
      await page.getByRole('dialog').getByRole('button', { name: 'In progress' }).click()
      await page.keyboard.press('Escape')
      const rows = page.getByRole('row').filter({ hasText: 'In progress' })
      await page.getByRole('row').filter({ hasText: 'To do' }).first().waitFor({ state: 'detached' })
      await page.getByRole('checkbox', { name: 'Select all' }).click()
      for (const index of [1, 3]) await rows.nth(index).getByRole('checkbox').first().click()
      await page.getByText(`${(count - 2).toLocaleString('en')} tasks`).waitFor()
      await page.getByRole('button', { name: 'Set values' }).click()
      await choose(page, /^Field/, 'Status')
      await page.getByRole('tab', { name: 'Replace' }).click()
      for (const [value, stage] of [
        ['Value', 'In progress'],
        ['Replace it with', 'Done'],
      ] as const) {
        await page.getByRole('group', { name: value }).getByRole('button', { name: 'Label' }).click()
        await page.getByRole('option', { name: stage }).click()
        // The menu leaves with an animation.
        await expect.poll(() => page.getByRole('option').count()).toBe(0)
      }
      const change = page.getByRole('button', { name: 'Change', exact: true })
      await change.click()
      await page.getByText('only where this value stands now').waitFor()
      await change.last().click()
    },
  }
}

test('of 12,000 entries exactly those change that are selected among those that pass the filter', async ({
  onTestFinished,
}) => {
  const { countStages, finishAllButTwo } = await openTasks(onTestFinished, 3000)
  await finishAllButTwo()
  await expect.poll(countStages).toEqual([9000, 2, 2998])
})

test('one undo takes back the change of 300 entries of a list that is kept on the device', async ({
  onTestFinished,
}) => {
  const { page, listId, countStages, finishAllButTwo } = await openTasks(onTestFinished, 302)
  await keepOffline(page, [listId])
  await finishAllButTwo()
  await expect.poll(countStages).toEqual([906, 2, 300])
  // Behind a question nothing is undone, and its dialog may outlast the change.
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  await page.keyboard.press('Control+z')
  await expect.poll(countStages).toEqual([906, 302, 0])
})
