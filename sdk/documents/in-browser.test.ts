import { expect, test } from 'vitest'
import { openText } from '#shared/documents/testing'
import { createUUID } from '#shared/utils/random'
import { openApp } from '../../journeys/testing'

test('what is written on one device without a connection reaches another, and so does a version', async () => {
  const app = await openApp()
  const workspaceId = (await app.signIn()('POST workspaces', { name: 'Minutes', resourceType: 'document' })).id
  const here = await app.visit('/profile')
  const there = await app.visit('/profile')
  const textOn = (page: typeof here) =>
    page.evaluate(async workspaceId => (await tavrik.getDocument({ workspaceId })).text, workspaceId)
  for (const page of [here, there]) await page.getByLabel('Full name').waitFor()
  expect([await textOn(here), await textOn(there)]).toEqual([undefined, undefined])
  const given = { workspaceId, uuid: createUUID(), bytes: [...openText().addLine('Agenda')] }

  app.faults.cut(true)
  await here.evaluate(
    ({ workspaceId, bytes }) => tavrik.updateDocument({ workspaceId, update: Uint8Array.from(bytes) }),
    given,
  )
  expect([await textOn(here), await textOn(there)]).toEqual(['Agenda', undefined])
  app.faults.cut(false)
  await expect.poll(() => textOn(there)).toBe('Agenda')

  await here.evaluate(
    ({ bytes, ...named }) =>
      tavrik.dispatch(tavrik.documentVersion(named).create({ snapshot: Uint8Array.from(bytes) })),
    given,
  )
  const snapshots = await there.evaluate(
    async named => (await tavrik.documentVersions(named).load()).map(({ snapshot }) => [...snapshot]),
    given,
  )
  expect(snapshots.map(bytes => openText(Uint8Array.from(bytes)).getText())).toEqual(['Agenda'])
})
