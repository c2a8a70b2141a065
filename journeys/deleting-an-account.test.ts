/** Somebody leaves, and what others work in stays with them. */
import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { anja, registerAnja } from '../server/accounts/testing'
import { accountMenu, choose, makeList } from './account-steps'
import { openApp, tokenCookieFor } from './testing'

test('the owner of a shared list deletes the account, a wrong password costs nothing, and the colleague owns the list', async () => {
  const app = await openApp()
  const { token } = await registerAnja(app)
  // `makeList` signs in through the app that it is given, so this replaced `signIn` makes Anja the
  // one who creates the list.
  const { list } = await makeList({ ...app, signIn: () => app.signIn(token) })
  const mara = app.signIn()
  const listAllId = list.id
  const { uuid: userUUID, id: maraId } = await mara('GET auth/currentuser')
  // Mara joins as a plain `listUser`, so that her role at the end can only come from the handover.
  await app.signIn(token)(
    'POST lists/:listAllId/accesses',
    { uuid: createUUID(), userUUID, roleId: 'listUser' },
    { listAllId },
  )

  const page = await app.visitAs(undefined, '/login')
  // The cookie has to be in place before the next `goto`, which then opens the app as Anja.
  await page.context().addCookies([tokenCookieFor(app.url, token)])
  await page.goto(app.url)
  await accountMenu(page).click()
  await choose(page, 'Settings')
  await page.getByRole('button', { name: 'Privacy' }).click()
  // In a hurry: there is one question all the same.
  await page.getByRole('button', { name: 'Delete account' }).dblclick()
  await page.getByRole('button', { name: 'Hand over' }).click()
  const password = page.getByRole('textbox', { name: 'Password' })
  await password.fill('not hers')
  await page.keyboard.press('Enter')
  await page.getByText('This password is not right').waitFor()
  // The refused password still stands in its field, so the dialog is open and the next `fill`
  // replaces the text.
  expect(await password.inputValue()).toBe('not hers')
  await password.fill(anja.password)
  await page.keyboard.press('Enter')
  await page.getByText('Your account is deleted').waitFor()

  const { accesses } = await mara('GET lists/:listAllId/accesses', { listAllId })
  // Exactly one access is left: Anja's is gone, and Mara's has turned from `listUser` into
  // `listOwner`.
  expect(accesses.map(({ userId, roleId }) => [userId, roleId])).toEqual([[maraId, 'listOwner']])
  await page.goto(app.url)
  await page.getByRole('heading', { name: 'Create an account' }).waitFor()
})
