import { expect, test } from 'vitest'
import { openApp } from '../../journeys/testing'

test('what somebody could not send waits for him, and nobody else sends or sees it', async () => {
  const app = await openApp()
  const tokens = { mara: app.signInSample('mara'), jonas: app.signInSample('jonas') }
  const nameAt = async (who: keyof typeof tokens) => (await app.signIn(tokens[who])('GET auth/currentuser')).fullname
  const jonas = await nameAt('jonas')

  // Requests of a shared worker can't be held back one by one.
  const page = await app.visit('/profile', {}, page =>
    page.addInitScript(() => localStorage.setItem('tavrik-sdk-thread', 'dedicated')),
  )
  await page.getByLabel('Full name').waitFor()
  const signIn = (who: keyof typeof tokens) =>
    page.evaluate(async token => (await tavrik.loginViaToken({ token })).fullname, tokens[who])
  const rename = (fullname: string, waitForServerResponse = false) =>
    page.evaluate(
      ([fullname, wait]) => tavrik.dispatch(tavrik.currentUser().update({ fullname }), { waitForServerResponse: wait }),
      [fullname, waitForServerResponse] as const,
    )

  const ways = /users\/me$|\/alive$/
  await page.context().route(ways, route => route.abort())
  await rename('Mara Holm')
  expect(await signIn('jonas')).toBe(jonas)
  expect(await page.evaluate(() => tavrik.isQueueEmpty())).toBe(true)
  await page.context().unroute(ways)
  await rename('Jonas Holm', true)
  expect([await nameAt('mara'), await nameAt('jonas')]).toEqual(['Mara Lindqvist', 'Jonas Holm'])

  await signIn('mara')
  await expect.poll(() => nameAt('mara')).toBe('Mara Holm')
  expect(await page.getByLabel('Full name').inputValue()).toBe('Mara Holm')

  await page.evaluate(() => tavrik.logout())
  // On a busy machine the page leaves before the server has heard of it.
  await expect.poll(() => app.signIn(tokens.mara)('GET auth/currentuser')).toHaveProperty('error')
  expect(await page.evaluate(() => tavrik.accessToken().get())).toBeNull()
})

test('a token that the server refuses takes nobody else out', async () => {
  const app = await openApp()
  const page = await app.visit('/profile')
  await page.getByLabel('Full name').waitFor()
  const answer = await page.evaluate(async () => [
    await tavrik.loginViaToken({ token: 'made-up' }).catch(error => error.key),
    (await tavrik.dispatch(tavrik.currentUser().update({ fullname: 'Mara Holm' }), { waitForServerResponse: true }))
      .fullname,
  ])
  expect(answer).toEqual(['UNAUTHENTICATED', 'Mara Holm'])
})
