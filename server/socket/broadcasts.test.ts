import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'

test('that somebody types is told to those who see the entry, by those who may write there', async () => {
  const { ask, list, field, stages, share, listen } = await openList()
  const entry = { ...list, entryAllId: (await ask('POST lists/:listAllId/entries', { uuid: createUUID() }, list)).uuid }
  const onlyDone = {
    filter: { AND: { TERMS: [{ elementId: field('stage').id, filterCategories: [stages[2]], modus: 'contains' }] } },
  }
  const people = [
    await share('jonas', 'readOnlyListUser'),
    await share('amira', 'listUser', { entryRestrictions: onlyDone }),
    await share('kenji'),
  ] as const
  const listeners = await Promise.all(people.map(({ token }) => listen(token)))
  const heard = () =>
    listeners.map(({ heard }) =>
      heard.flatMap(message => (message.messagetype === 'broadcast' ? message.modelName : [])),
    )

  for (const person of people)
    expect(
      (await person.ask('PUT lists/:listAllId/entries/:entryAllId/broadcast', { type: 'TYPING_COMMENT' }, entry)).error,
    ).toBeDefined()
  await ask('PUT lists/:listAllId/entries/:entryAllId/broadcast', { type: 'TYPING_COMMENT' }, entry)
  await ask('PUT lists/:listAllId/broadcast', { type: 'TYPING_COMMENT' }, list)
  await expect.poll(heard).toEqual([['entry', 'list'], ['list'], []])
})
