import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openApp } from './testing'

test('a comment with a file that is written without a connection arrives, and the answer to it is told and kept on the device', async () => {
  const app = await openApp()
  const mara = app.signIn()
  const jonas = app.signIn(app.signInSample('jonas'))
  const workspaceAllId = (await mara('POST workspaces', { name: 'Team' })).id
  const listId = (await mara('POST workspaces/:workspaceAllId/lists', { name: 'Tasks' }, { workspaceAllId })).id
  const list = { listAllId: listId }
  await mara(
    'POST lists/:listAllId/accesses',
    { uuid: createUUID(), userUUID: (await jonas('GET auth/currentuser')).uuid },
    list,
  )
  const page = await app.visit('/profile')
  await page.getByLabel('Full name').waitFor()
  const lastWord = () =>
    page.evaluate(
      async id => (await tavrik.currentUser().loadLatestActivities({ listIds: [id], filter: 4 })).byList[id]?.message,
      listId,
    )
  await expect.poll(() => page.evaluate(id => tavrik.isListAvailableOffline({ listId: id }), listId)).toBe(true)

  app.faults.cut(true)
  const shown = await page.evaluate(
    async comment => {
      const enrichments = [{ type: 'File', fileBlob: new File(['2 litres'], 'order.txt') }]
      await tavrik.dispatch(tavrik.activity(comment).create({ message: 'Milk?', enrichments }))
      return (await tavrik.list({ id: comment.listId }).loadActivities({ filter: 4 })).activities[0]?.message
    },
    { listId, uuid: createUUID() },
  )
  expect(shown).toBe('Milk?')
  app.faults.cut(false)
  const arrived = async () =>
    (await jonas('GET lists/:listAllId/activities', list)).activities[0]?.enrichments?.[0]?.file?.fileName
  await expect.poll(arrived).toBe('order.txt')

  await jonas('POST users/me/lists/:listAllId/activities', { message: 'Yes, @mara' }, list)
  await expect.poll(lastWord).toBe('Yes, @mara')
  await expect
    .poll(() => page.evaluate(() => tavrik.minimalNewNotifications().load()))
    .toMatchObject([{ notificationType: 'mention', listId }])
})
