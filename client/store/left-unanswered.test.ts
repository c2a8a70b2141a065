import { expect, test } from 'vitest'
import { openText } from '#shared/documents/testing'
import { createUUID } from '#shared/utils/random'
import { openApp, tokenCookieFor } from '../../journeys/testing'

const unconfirmed = () => Object.keys(localStorage).filter(key => key.includes('unanswered'))

test('what is changed in the moment in which a page goes is made once by its author, wherever the store lives', async () => {
  const app = await openApp()
  const ask = app.signIn()
  const workspace = await ask('POST workspaces', { name: 'Work' })
  const { id: listId = 0 } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Tasks' },
    { workspaceAllId: workspace.uuid },
  )
  const { id: workspaceId } = await ask('POST workspaces', { name: 'Minutes', resourceType: 'document' })
  const readOnServer = async () => [
    (await ask('GET lists/:listAllId', { listAllId: listId })).name,
    (await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: listId })).length,
  ]
  for (const [round, place] of ['page', 'dedicated', 'shared'].entries()) {
    const page = await app.visit('/profile', {}, page =>
      page.addInitScript(place => localStorage.setItem('tavrik-sdk-thread', place), place),
    )
    await page.getByLabel('Full name').waitFor()
    await page.waitForFunction(() => 'entries' in (globalThis.tavrik ?? {}))
    const left = {
      listId,
      workspaceId,
      name: `Errands ${place}`,
      uuids: [createUUID(), createUUID()],
      bytes: [...openText().addLine(`Agenda ${place}`)],
    }
    await page.evaluate(
      ({ listId, workspaceId, name, uuids, bytes }) =>
        addEventListener('pagehide', () => {
          void tavrik.dispatch(tavrik.list({ id: listId }).update({ name }))
          void tavrik.dispatchTogether(uuids.map(uuid => tavrik.entry({ listId, uuid }).create({ uuid })))
          void tavrik.updateDocument({ workspaceId, update: Uint8Array.from(bytes) })
          // Nobody knows what would have followed: half of it is not kept.
          void tavrik.runInTransaction(async transaction => {
            await tavrik.dispatch(tavrik.entry({ listId, uuid: 'half' }).create({ uuid: 'half' }), transaction)
          })
        }),
      left,
    )
    await page.reload()
    await expect.poll(readOnServer).toEqual([left.name, 2 * (round + 1)])
    await page.getByText('The page was closed before').waitFor()
    await expect
      .poll(() => page.evaluate(async id => (await tavrik.getDocument({ workspaceId: id })).text, workspaceId))
      .toContain(`Agenda ${place}`)
    expect(await page.evaluate(unconfirmed)).toEqual([])
    await page.context().close()
  }
})

test('what somebody or a guest has left waits for them, whoever signs in on this device before', async () => {
  const app = await openApp()
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Fair' })).id
  const { id = 0, shortId } = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Stalls' }, { workspaceAllId })
  await ask('PUT lists/:listAllId/publish', { roleId: 'listUser' }, { listAllId: id })
  const readNames = async () =>
    (await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: id })).map(({ uuid }) => uuid).toSorted()
  const page = await app.visitAs(undefined, `/c/${shortId}`, {}, page =>
    page.addInitScript(() => localStorage.setItem('tavrik-sdk-thread', 'page')),
  )
  const [byGuest, byMara] = ['00000000-0000-4000-8000-000000000001', '00000000-0000-4000-8000-000000000002']
  const leave = async (uuid: string, next: string | undefined) => {
    await page.waitForFunction(() => 'entries' in (globalThis.tavrik ?? {}))
    await page.evaluate(
      ({ listId, uuid }) =>
        addEventListener('pagehide', () => void tavrik.dispatch(tavrik.entry({ listId, uuid }).create({ uuid }))),
      { listId: id, uuid },
    )
    if (next) await page.context().addCookies([tokenCookieFor(app.url, app.signInSample(next as 'mara'))])
    await page.reload()
    await page.waitForFunction(() => 'entries' in (globalThis.tavrik ?? {}))
  }
  await leave(byGuest, undefined)
  await expect.poll(readNames).toEqual([byGuest])

  await page.context().addCookies([tokenCookieFor(app.url, app.signInSample('mara'))])
  await page.reload()
  await leave(byMara, 'jonas')
  expect(await page.evaluate(unconfirmed)).toHaveLength(1)
  expect(await readNames()).toEqual([byGuest])
  await page.context().addCookies([tokenCookieFor(app.url, app.signInSample('mara'))])
  await page.reload()
  await expect.poll(readNames).toEqual([byGuest, byMara])
})
