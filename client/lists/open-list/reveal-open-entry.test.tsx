import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, peek } from '#client/core'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { revealOpenEntry } from './reveal-open-entry'

test('an open entry is looked for until its row is there, and left alone once somebody does something', async () => {
  const { application, scope } = await openTestPage()
  const collection = application.get('CollectionService')
  const rows$ = ObservableValue<readonly string[]>([])
  const shown: string[] = []
  collection.setOpenEntry(anEntry('a'))
  revealOpenEntry(scope, [rows$], ({ uuid }) => {
    const isThere = peek(rows$).includes(uuid)
    if (isThere) shown.push(uuid)
    return isThere
  })
  expect(shown).toEqual([])
  rows$.setValue(['a', 'b'])
  expect(shown).toEqual(['a'])
  collection.setOpenEntry(anEntry('b'))
  expect(shown).toEqual(['a', 'b'])
  await userEvent.keyboard('{ArrowDown}')
  rows$.setValue(['c', 'a', 'b'])
  expect(shown).toEqual(['a', 'b'])
})
