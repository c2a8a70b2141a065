/** What a newcomer meets: a project of their own, a tour of it, and templates for those who looked around before. */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { anja } from '../server/accounts/testing'
import { endTour, fill, press, reads } from './account-steps'
import { openApp } from './testing'

const tasks = ['Sketch three shapes', 'Ask the printer', 'Show Ana']
const register = (page: Page) =>
  fill(page, { 'Full name': anja.fullname, 'E-mail': anja.email, Password: anja.password })

/** Without a pause, as people type who know what they want. */
async function answerQuestions(page: Page, view: string): Promise<void> {
  await reads(page, 'Create your first project')
  // Each line break is a press of Enter, so the first answer goes to the project and the second to
  // the team. Focus has to move along by itself, since no field is clicked.
  await page.keyboard.type('Gift boxes\nFernhill\n')
  const firstTask = page.getByRole('textbox', { name: 'First task' })
  await firstTask.waitFor()
  if (view === 'List') {
    // Nobody has to know their tasks yet.
    await press(page, 'Continue')
    await page.getByRole('radio', { name: view }).waitFor()
    await press(page, 'Back')
    // Waits for the focus and not just for the field, because the tasks are typed to wherever the
    // focus is.
    await firstTask.and(page.locator(':focus')).waitFor()
  }
  for (const task of tasks) {
    await page.keyboard.type(task)
    // Three tasks take two Tabs. After the last one there is none, so focus stays in its field.
    if (task !== tasks.at(-1)) await page.keyboard.press('Tab')
  }
  // Whoever looks at the step before once more leads on from there by key, and has lost nothing.
  if (view === 'Table') await page.goBack()
  else await press(page, 'Back')
  const team = page.getByRole('textbox', { name: 'Name of your team or company' })
  await team.and(page.locator(':focus')).press('Enter')
  await firstTask.press('Enter')
  await page.getByRole('radio', { name: view }).click()
  await press(page, 'Continue')
  const firstEmail = page.getByRole('textbox', { name: 'E-mail 1' })
  if (view === 'List') {
    // As a mail program copies them.
    await firstEmail.evaluate((field, text) => {
      // The event is built by hand and carries its own data, so the clipboard of the machine is
      // neither read nor changed.
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/plain', text)
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    }, `Ana Otter <ana.otter@example.org>, ${anja.email}`)
    // The one paste has filled in both people, so the typing below is left to the other two views.
    return
  }
  await firstEmail.fill('ana.otter@example.org')
  await page.keyboard.press('Enter')
  // Many name themselves as well.
  await page.getByRole('textbox', { name: 'E-mail 2' }).and(page.locator(':focus')).fill(anja.email)
}

/**
 * Presses "Next" until the closing heading is there and gives the titles in the order they were
 * shown. The number of steps is not fixed here.
 */
async function takeTour(page: Page): Promise<string[]> {
  const titles: string[] = []
  const next = page.getByRole('button', { name: 'Next', exact: true })
  const end = page.getByRole('heading', { name: 'You know your way around' })
  for (;;) {
    // Either may come next, so it waits for whichever is first and then looks which one it was.
    await next.or(end).first().waitFor()
    if (await end.count()) return titles
    const title = (await page.locator('.tavrik-tour__title').textContent()) ?? ''
    titles.push(title)
    await next.click()
    // Without this the next round could read the step that is just leaving and list its title
    // twice.
    await page.getByRole('heading', { name: title, exact: true }).waitFor({ state: 'detached' })
  }
}

test.each(['Board', 'List', 'Table'])(
  'somebody registers, sets up a project that opens as a %s, and takes the tour to its end',
  async name => {
    const app = await openApp()
    const page = await app.visitAs(undefined, '/register')
    await register(page)
    await answerQuestions(page, name)
    // The folder is made, the list is not: the next attempt goes on from there.
    if (name === 'Board') {
      // Refuses one request and lets the following ones through, so the second press of "Create
      // project" can succeed.
      app.faults.refuseNext('POST workspaces/:workspaceAllId/lists', 'API_LIMIT_EXCEEDED')
      await press(page, 'Create project')
      await reads(page, 'Everything you typed is still here')
      expect(await page.getByRole('textbox', { name: 'E-mail 1' }).inputValue()).toBe('ana.otter@example.org')
    }
    await press(page, 'Create project')

    const steps = await takeTour(page)
    // The last five steps are the same for every view. What comes before may differ, but the
    // length checked below asks for at least two more.
    expect(steps.slice(-5)).toEqual([
      'Create and switch views',
      'Work together',
      'Create something new',
      'Chats',
      'All your work',
    ])
    expect(steps.length).toBeGreaterThanOrEqual(7)
    await page.locator('canvas.tavrik-confetti').waitFor()
    await press(page, 'Start working')
    await page.getByRole('tab', { name, selected: true }).waitFor()
    for (const task of tasks) await reads(page, task)

    // Uses the token from the browser's own cookie, so the answers are those for the person who
    // has just registered.
    const ask = app.signIn((await page.context().cookies()).find(cookie => cookie.name === 'access_token')?.value)
    const [folder, ...others] = await ask('GET users/me/workspacesWithLists')
    // One folder with one list and nothing else. After the refusal in the "Board" run this also
    // shows that the second attempt made no second folder.
    expect([folder?.name, folder?.lists?.map(list => list.name), others]).toEqual(['Projects', ['Gift boxes'], []])
    const listAllId = folder?.lists?.[0]?.id as number
    const people = (await ask('GET lists/:listAllId/accesses', { listAllId })).users
    // Anja named herself among the addresses and still appears once. For "Board" and "Table" just
    // the address of the other person was typed, and her name is expected all the same.
    expect(people.map(({ fullname }) => fullname).sort()).toEqual(['Ana Otter', anja.fullname])
  },
)

test('a template that a visitor chose is there after registering, with its entries and views', async () => {
  const app = await openApp()
  const page = await app.visitAs(undefined, '/templates')
  await page.getByRole('link', { name: 'Marketing and sales' }).click()
  await page.getByRole('link', { name: 'Sales pipeline' }).click()
  // The preview is a document of its own inside the page, so its text has to be looked for in the
  // frame.
  await page.frameLocator('iframe').getByText('Small Kiln, catalogue').waitFor()
  await press(page, 'Use template')
  // The choice was made before there was an account, and nothing names the template again after
  // this.
  await register(page)

  await endTour(page)
  await page.getByRole('tab', { name: 'Next steps' }).waitFor()
  // The same entry that the preview showed, now in the list of the new account.
  await reads(page, 'Small Kiln, catalogue')
  await page.getByRole('navigation').getByRole('treeitem', { name: 'Sales pipeline' }).waitFor()
})
