import { expect, test } from 'vitest'
import { applicationScope, ObservableValue, peek } from '#client/core'
import { type ErrorKey, TavrikError } from '#shared/errors/errors'
import { pageServices } from '../../core/testing'
import { followEntries, isReadable } from './load-entries'

test.each<[ErrorKey, object]>([
  ['FORBIDDEN', { hasFailed: false, readable: [false] }],
  ['NOT_FOUND', { hasFailed: false, readable: [false] }],
  ['UNAUTHENTICATED', { hasFailed: false, readable: [false] }],
  ['UNKNOWN_ERROR', { hasFailed: true, readable: [] }],
])('of entries whose list answers %s people read: %o', async (name, expected) => {
  const entries = () => ({
    loadViaUUID: async () => {
      throw new TavrikError(name)
    },
    subscribe: () => () => {},
  })
  const store = { entries, onConnectionChanged: () => () => {}, isOnline$: ObservableValue(true) }
  const scope = applicationScope(pageServices().provide('TavrikStore', store as never))
  const followed = followEntries(scope, { listId$: ObservableValue(1), uuids$: ObservableValue(['a']) })
  await expect.poll(() => peek(followed.isLoading$)).toBe(false)
  expect({ hasFailed: peek(followed.hasFailed$), readable: peek(followed.entries$).map(isReadable) }).toEqual(expected)
  scope.end()
})
