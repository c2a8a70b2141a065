/*
 * Puts the app into a frame of a page that has a `teams` object, as the host would, and lets a
 * small local site serve the script for it and take the messages to the channel. A person signs in
 * through a popup, chooses a list for a tab and looks at it there. The same list is then chosen
 * for the connector, and a new entry has to arrive at the local site as a message. Both dialogs
 * work on the one `teams` object of the outer page, so their order matters.
 */
import { expect, test, vi } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openSite } from '../server/links/testing'
import { teamsScript } from '../server/webhooks/fake-teams'
import { openWithAnja, signIn } from './account-steps'

/** A page that plays Microsoft Teams around one of ours. */
const around = (context: object, configuration: object) => `<!doctype html>
  <iframe id="frame" style="width: 100%; height: 700px"></iframe>
  <script>window.teams = ${JSON.stringify({ context, configuration })}</script>`

test('a channel of Microsoft Teams shows a list in a tab, and hears of what is new there', async () => {
  const heard: { text: string }[] = []
  // Whatever is asked for besides the script counts as a message to the channel and has to be
  // JSON.
  const site = await openSite(({ url, body }, response) => {
    if (url === '/teams.js') return response.setHeader('content-type', 'text/javascript').end(teamsScript)
    heard.push(JSON.parse(body))
    return response.end()
  })
  vi.stubEnv('TAVRIK_TEAMS_SDK', `${site}/teams.js`)
  const { app, elsewhere: ask } = await openWithAnja()
  const { id: workspaceAllId = 0 } = await ask('POST workspaces', { name: 'Kitchen' })
  const uuid = createUUID()
  const { id: listAllId = 0 } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Kettles', uuid },
    { workspaceAllId },
  )
  const page = await app.visitAs(undefined, '/around', {}, async page => {
    const body = around({ channelName: 'Tea', user: { id: 'directory-id' } }, { webhookUrl: `${site}/channel` })
    await page.route('**/around', route => route.fulfill({ contentType: 'text/html', body }))
  })
  const frame = page.frameLocator('#frame')
  const show = (address: string) =>
    page.locator('#frame').evaluate((element, src) => Object.assign(element, { src }), address)
  const chooseAndSave = async () => {
    await frame.getByText('Choose a list').click()
    await frame.getByText('Kettles').click()
    await page.waitForFunction('teams.canSave')
    // Given as text because `teams` exists in the page and not in the test. The promise settles
    // when the app reports that its saving succeeded or failed.
    return page.evaluate(
      'new Promise((resolve, reject) => teams.onSave({ notifySuccess: () => resolve(teams.configuration), notifyFailure: reject }))',
    ) as Promise<{ contentUrl: string }>
  }

  await show('/msteams/tab/config')
  // Listening begins before the click, or the popup could open unnoticed.
  const opening = page.waitForEvent('popup')
  await frame.getByRole('button', { name: 'Sign in' }).click()
  await signIn(await opening)
  const { contentUrl } = await chooseAndSave()

  await show(contentUrl)
  await frame.getByRole('heading', { name: 'Kettles' }).waitFor()
  expect(await frame.getByRole('navigation').count()).toBe(0)

  await page.evaluate(`delete teams.configuration.entityId`)
  await show('/msteams/connector/config')
  await chooseAndSave()
  const elements = await ask('GET lists/:listAllId/elements', { listAllId })
  const title = elements.find(({ isPrimary }) => isPrimary)?.uuid
  // The title is a Markdown link on purpose: its brackets have to arrive escaped, so that the
  // channel shows them as plain text.
  await ask('POST lists/:listAllId/entries', toValue(`${title}_text`, '[Green](one)'), { listAllId })
  await expect.poll(() => heard).toMatchObject([{ text: 'New in Kettles: \\[Green\\](one)' }])
})
