/** A task on which everything hangs moves on while somebody answers in it: both find all of it where it is now. */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openTask } from '../server/belongings/testing'
import { browser, client, maxTestWaitMs, tokenCookieFor } from './testing'

const details = (page: Page) => page.locator('.tavrik-entry-details')
const feed = (page: Page) => page.getByRole('region', { name: 'Activities' })

// Two browser contexts show the same task. Mara moves it to another list while Jonas has an unsent
// answer in its feed, and he then has to reach it through the notice.
test('an answer, the reminders, the followers and the repetition go along with a task', {
  timeout: 300_000,
}, async ({ onTestFinished }) => {
  const { ask, list, url, signInSample, task, target, entriesOf, readHanging } = await openTask({ client })
  // Each person gets a context of their own, so the two cookies stay apart and both pages can show
  // the task at once.
  const visit = async (name: 'mara' | 'jonas') => {
    const context = await browser.newContext({ locale: 'en', viewport: { width: 1600, height: 900 } })
    onTestFinished(() => context.close())
    context.setDefaultTimeout(maxTestWaitMs)
    await context.addCookies([tokenCookieFor(url, signInSample(name))])
    const page = await context.newPage()
    const { shortId } = await ask('GET lists/:listAllId', list)
    await page.goto(`${url}/c/${shortId}/tasks/i/${task.shortId}`)
    await details(page).getByText('Plants').first().waitFor()
    return page
  }
  const mara = await visit('mara')
  const jonas = await visit('jonas')
  // Taken before the move, because the last line compares it with what hangs on the entry in the
  // target list.
  const everything = readHanging(task)
  // Typed without Enter, so this is still an unsent draft while Mara moves the task away under it.
  await feed(jonas).getByRole('textbox').click()
  await jonas.keyboard.type('I have read it')

  await details(mara).getByRole('button', { name: 'More' }).first().click()
  await mara.getByRole('menuitem', { name: 'Move task' }).click()
  const dialog = mara.getByRole('dialog').filter({ hasText: 'Autumn' })
  await dialog.getByRole('button', { name: 'Move', exact: true }).click()

  // Jonas is led to it, and sends what he was writing.
  await details(jonas).getByText('This was moved to “Autumn”').waitFor()
  await details(jonas).getByRole('button', { name: 'Open it there' }).click()
  await details(jonas).getByText('This was moved').waitFor({ state: 'detached' })
  await expect.poll(() => feed(jonas).getByRole('textbox').textContent()).toBe('I have read it')
  await feed(jonas).getByRole('textbox').click()
  await jonas.keyboard.press('Enter')
  // Until the entry has arrived in the target list, the lookup gives undefined and the poll asks
  // again.
  await expect.poll(() => entriesOf(target.id).Plants?.comment_count).toBe(2)
  await expect.poll(() => details(jonas).innerText()).toContain('Every week on')
  const moved = entriesOf(target.id).Plants
  // A missing entry gives undefined here, which fails the comparison instead of throwing inside
  // readHanging.
  expect(moved && readHanging(moved)).toEqual(everything)
})
