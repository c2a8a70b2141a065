import { expect, test } from 'vitest'
import type { ChangeOrigin, RecordChange } from '../interfaces'
import { eventsOf } from './changes'

const entry = (uuid: string, more: object = {}) => ({ uuid, listId: 7, ...more })
const archived = { deprecated_at: '2031-01-01T00:00:00.000Z' }
const entryChange = (before: object | undefined, after: object | undefined, listId = 7) =>
  ({ resource: 'LIST_ENTRY', identifiers: { listId, uuid: 'e' }, before, after }) as unknown as RecordChange
/** Every list but number 9 is kept on this device. */
const tell = (changes: RecordChange[], origin: ChangeOrigin = {}) => eventsOf(changes, origin, listId => listId !== 9)
const kindsOf = (changes: RecordChange[]) =>
  tell(changes).flatMap(event => (event.name === 'resourceChanged' ? Object.keys(event.changes) : []))

test.each([
  ['made', undefined, entry('e'), ['added']],
  ['changed', entry('e'), entry('e'), ['changed']],
  ['archived', entry('e'), entry('e', archived), ['removed']],
  ['changed while archived', entry('e', archived), entry('e', archived), ['changed']],
  ['restored', entry('e', archived), entry('e'), ['added']],
  ['deleted', entry('e', archived), undefined, ['removed', 'deleted']],
])('an entry that was %s', (_case, before, after, kinds) =>
  expect(kindsOf([entryChange(before, after)])).toEqual(kinds),
)

test.each([
  ['made here', entry('e'), ['added']],
  ['read from the server', entry('e', { id: 3 }), []],
])('an entry that was %s, in a list that is not kept on this device', (_case, after, kinds) =>
  expect(kindsOf([entryChange(undefined, after, 9)])).toEqual(kinds),
)

test('entries are told once a list and kind, with who did it; too many are not named', () => {
  const user = { id: 3 } as never
  const made = [entry('a'), entry('b')]
  const changes = [
    entryChange(undefined, made[0]),
    entryChange(undefined, entry('c'), 8),
    entryChange(undefined, made[1]),
  ]
  expect(tell(changes, { user })).toEqual([
    { name: 'resourceChanged', resource: 'LIST_ENTRIES', identifiers: { listId: 7 }, changes: { added: made, user } },
    {
      name: 'resourceChanged',
      resource: 'LIST_ENTRIES',
      identifiers: { listId: 8 },
      changes: { added: [entry('c')], user },
    },
  ])
  expect(kindsOf(Array.from({ length: 1001 }, () => entryChange(undefined, entry('e'))))).toEqual(['reloadNeeded'])
  expect(tell(changes, { isFromDevice: true })).toEqual([])
})

test.each([
  ['a list by itself', 'LIST', { id: 5 }, { id: 5 }, { id: 5, name: 'B' }, { changed: { id: 5, name: 'B' } }],
  ['nobody, once nobody is signed in', 'CURRENT_USER', {}, { id: 1 }, undefined, { changed: null }],
])('pages hear of %s', (_case, resource, identifiers, before, after, changes) => {
  const change = { resource, identifiers, before, after } as unknown as RecordChange
  expect(tell([change])).toEqual([{ name: 'resourceChanged', resource, identifiers, changes }])
})

test.each([
  ['the first answer is no news', undefined, []],
  ['nor is the same one again', [{ id: 1 }], []],
  ['a change is', [], ['changed']],
])('the people of a list: %s', (_case, before, kinds) => {
  const change = { resource: 'ACCESSES_PER_LIST', identifiers: { listId: 7 }, before, after: [{ id: 1 }] }
  expect(kindsOf([change as unknown as RecordChange])).toEqual(kinds)
})

test('pages hear of a list that is not wanted on this device as if there were no copy', () => {
  const identifiers = { listId: 7 }
  const after = { ...identifiers, deactivated_at: '2031-01-01T00:00:00.000Z' }
  const events = tell([{ resource: 'LIST_SYNCHRONIZATION', identifiers, before: identifiers, after } as never])
  expect(events).toEqual([{ name: 'listSynchronizationChanged', listId: 7 }])
})
