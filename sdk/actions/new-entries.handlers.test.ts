import { expect, test } from 'vitest'
import '#contract/all'
import { taskFields } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import type { Collaborators } from '../interfaces'
import { State } from '../storage/state'
import makeHandlers from './new-entries.handlers'

test.each([
  ['the one that the server names', [{ entry: 'b' }], 'Pretzels'],
  ['the first one, if it names none', undefined, 'Rolls'],
])('many new entries that were refused are told of by %s', (_case, details, displayString) => {
  const { state } = State.empty.change(step => {
    for (const field of taskFields) step.set('LIST_ELEMENT', { listId: 1, uuid: field.uuid }, field)
  })
  const collaborators = { settings: { appType: 'base' }, inMemoryDb: { onChange() {} } } as unknown as Collaborators
  const { CREATE_LIST_ENTRIES_BULK } = makeHandlers(collaborators)
  const entries = [
    { uuid: 'a', title_text: 'Rolls' },
    { uuid: 'b', title_text: 'Pretzels' },
  ]
  const action = { identifiers: { listId: 1 }, payload: { entries } }
  const error = new TavrikError('ENTRY_OUT_OF_SIGHT', undefined, undefined, details).toRecord()
  expect(CREATE_LIST_ENTRIES_BULK?.getErrorMessage?.(state, action as never, error)).toMatchObject({
    translateValues: { displayString },
  })
})
