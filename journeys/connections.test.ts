import { expect, test } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { readElements } from '../server/elements/elements'
import { openApp } from './testing'

async function open() {
  const app = await openApp()
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Team' })).id as number
  const listId = (await ask('POST workspaces/:workspaceAllId/lists', { name: 'Answers' }, { workspaceAllId }))
    .id as number
  return { ...app, ask, listId }
}

test('a page makes a key and a webhook, and is nobody’s once its token is cleared', async () => {
  const { visit, signIn, listId } = await open()
  const page = await visit('/profile')
  await page.getByLabel('Full name').waitFor()
  const { apiKey } = await page.evaluate(() => tavrik.dispatch(tavrik.currentUser().changeApiKey()))
  expect(await signIn(apiKey)('GET auth/currentuser')).toMatchObject({ username: 'mara' })

  const counts = await page.evaluate(async listId => {
    const { id } = await tavrik.createThirdPartyWebhook({
      listId,
      provider: 'chat',
      triggerType: 0,
      url: 'https://example.org/',
    })
    const before = await tavrik.getWebhooksForList((await tavrik.getThirdPartyWebhook(id)).listId)
    await tavrik.deleteThirdPartyWebhook(id)
    return [before.length, (await tavrik.getWebhooksForList(listId)).length]
  }, listId)
  expect(counts).toEqual([1, 0])

  await page.evaluate(() => tavrik.clearAccessToken())
  await page.reload()
  await page.waitForURL(/\/login/)
  expect(await page.context().cookies()).toEqual([])
})

test('a guest’s page gets a captcha and sends its solution with the form', async () => {
  const { visitAs, runtime, people, signInSample, listId } = await open()
  const act = runtime.actAs({ user: people.findCaller(signInSample())?.user })
  await act('PUBLISH_LIST', { id: listId }, { roleId: 'writeOnlyListUser' })
  const formViewId = (
    await act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, { type: viewTypes.FORM, isPublic: true })
  ).id as number
  const page = await visitAs(undefined, `/c/${listId}`)
  await page.waitForFunction(() => globalThis.tavrik?.getCaptchaChallenge)
  const { key } = await page.evaluate(() => tavrik.getCaptchaChallenge())
  const solution = runtime.database.prepare('SELECT solution FROM captchas WHERE key = ?').get(key)?.solution as string
  const entry = toValue(`${readElements(runtime.database, listId)[0]?.uuid}_text`, 'Two seats')
  const given = { listId, uuid: createUUID(), formViewId, entry, captcha: { key, solution } }
  await page.evaluate(async ({ listId, uuid, formViewId, entry, captcha }) => {
    await tavrik.validateCaptchaSolution(captcha)
    await tavrik.runInTransaction(({ transactionId }) =>
      tavrik.dispatch(tavrik.entry({ listId, uuid }).submit({ entry, formViewId }), {
        transactionId,
        captcha,
        waitForServerResponse: false,
      }),
    )
  }, given)
  await expect
    .poll(() => runtime.database.prepare('SELECT uuid FROM entries WHERE listId = ?').all(listId))
    .toEqual([{ uuid: given.uuid }])
})
