/** What people do on the account screens, for the journeys that lead there. */
import type { Page, Route } from 'playwright'
import { anja, registerAnja } from '../server/accounts/testing'
import { openApp } from './testing'

export type OpenedApp = Awaited<ReturnType<typeof openApp>>
export const devices = [
  ['a computer', {}],
  ['a phone', 'phone'],
] as const

export const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
/** The tour has this in its corner, and for the keyboard in each of its cards. */
export const endTour = (page: Page) =>
  page.getByRole('dialog').filter({ hasText: 'Getting started' }).getByRole('button', { name: 'End the tour' }).click()
export const reads = (page: Page, words: string | RegExp) => page.getByText(words).first().waitFor()
export const accountMenu = (page: Page) => page.getByRole('button', { name: /^(Account of|Konto von) / }).first()
export const follow = (page: Page, app: OpenedApp, link: URL) => page.goto(app.url + link.pathname + link.search)

export async function choose(page: Page, name: string): Promise<void> {
  await page.getByRole('menu').getByText(name, { exact: true }).click()
  await page.getByRole('menu').waitFor({ state: 'detached' })
}

export async function fill(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [label, value] of Object.entries(fields)) await page.getByLabel(label, { exact: true }).fill(value)
  await page.keyboard.press('Enter')
}
export const signIn = (page: Page, password = anja.password) =>
  fill(page, { 'E-mail or user name': anja.email, Password: password })

export async function useMenu(page: Page, entry: string): Promise<void> {
  await accountMenu(page).click()
  await choose(page, entry)
}

/** Anja has an account, and a second device that only asks the server. */
export async function openWithAnja() {
  const app = await openApp()
  const { ask: elsewhere } = await registerAnja(app)
  return { app, elsewhere, nameOnServer: async () => (await elsewhere('GET auth/currentuser')).fullname }
}

export async function makeList(app: OpenedApp) {
  const ask = app.signIn()
  const { id } = await ask('POST workspaces', { name: 'Team' })
  return {
    ask,
    list: await ask(
      'POST workspaces/:workspaceAllId/lists',
      { name: 'Harbour', resourceType: 'taskList' },
      { workspaceAllId: id as number },
    ),
  }
}

/** In the list that is open. The keys go to its title then. */
export async function beginEntry(page: Page, isPhone = false): Promise<void> {
  await page
    .getByRole('main')
    .getByRole('button', { name: /^New (entry|task)/ })
    .first()
    .click()
  // There it is only chosen, so that no keyboard rises unasked.
  if (isPhone) {
    const cell = page.locator('[id^=main-cell-of-]')
    await cell.waitFor()
    await page.waitForFunction(() => !tavrik.getQueue().length)
    // The field may lie over its cell already: a finger does not mind which of them it meets.
    await cell.tap({ force: true })
  }
  await page.getByRole('textbox', { name: 'Title' }).waitFor()
}

/** The page as somebody hosts it who has written these settings into it. */
export async function withGlobals(route: Route, globals: object): Promise<void> {
  const response = await route.fetch()
  const html = await response.text()
  const body = html.replace(
    /(id="tavrik-globals"[^>]*>)(.*?)(?=<)/s,
    (_, begin: string, written: string) => begin + JSON.stringify({ ...JSON.parse(written), ...globals }),
  )
  await route.fulfill({ response, body })
}
