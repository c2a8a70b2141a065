import { expect, test } from 'vitest'
import { openText } from '#shared/documents/testing'
import { openApp } from '../../journeys/testing'

test('what is written in the moment in which a page goes is kept, also where the store goes with it', async () => {
  const app = await openApp()
  const ask = app.signIn()
  const workspace = await ask('POST workspaces', { name: 'Work' })
  const { id: listId = 0 } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Tasks' },
    { workspaceAllId: workspace.uuid },
  )
  const { id: workspaceId } = await ask('POST workspaces', { name: 'Minutes', resourceType: 'document' })
  const page = await app.visit('/profile', {}, page =>
    page.addInitScript(() => localStorage.setItem('tavrik-sdk-thread', 'page')),
  )
  const read = () =>
    page.evaluate(
      async ({ listId, workspaceId }) => [
        (await tavrik.list({ id: listId }).load())?.name,
        (await tavrik.getDocument({ workspaceId })).text,
      ],
      { listId, workspaceId },
    )
  await page.getByLabel('Full name').waitFor()
  expect(await read()).toEqual(['Tasks', undefined])

  await page.evaluate(
    ({ listId, workspaceId, bytes }) =>
      addEventListener('pagehide', () => {
        void tavrik.dispatch(tavrik.list({ id: listId }).update({ name: 'Errands' }))
        void tavrik.updateDocument({ workspaceId, update: Uint8Array.from(bytes) })
      }),
    { listId, workspaceId, bytes: [...openText().addLine('Agenda')] },
  )
  await page.reload()
  await page.getByLabel('Full name').waitFor()
  await expect.poll(read).toEqual(['Errands', 'Agenda'])
  expect(await page.evaluate(() => Object.keys(localStorage).filter(key => key.includes('unanswered')))).toEqual([])
})
