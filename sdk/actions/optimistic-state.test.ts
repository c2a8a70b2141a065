import { expect, test } from 'vitest'
import type { EntryValues } from '#contract/entries'
import { openStore } from './testing'

const listId = 1
const update = (uuid: string, payload: EntryValues) => ({ action: 'UPDATE_LIST_ENTRY', identifiers: { listId, uuid }, payload }) as const

test('a change is shown at once, and stays while the answer takes its place', async () => {
  const { store, dispatch, server, entry, whenIdle, synchronize, confirmed } = await openStore()
  server.create('aa')
  await synchronize()
  const told: unknown[] = []
  store.onChange(changes => told.push(...changes.map(({ after }) => (after as { title_text: string }).title_text)))

  await dispatch(update('aa', { title_text: 'Bread' }))
  expect(entry('aa')?.title_text).toBe('Bread')
  await whenIdle()
  expect(confirmed().get('LIST_ENTRY', { listId, uuid: 'aa' })).toEqual(server.all().get('aa'))
  expect(entry('aa')).toEqual(server.all().get('aa'))
  expect(new Set(told)).toEqual(new Set(['Bread']))
})
