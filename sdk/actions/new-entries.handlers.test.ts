/*
 * Checks two results of the handlers for new entries by calling them directly, with neither server
 * nor store: which entry the message about a refused bulk names, and what a new entry shows for
 * references into a list that is not held. Each test puts fields of list 1 into an empty `State`
 * and makes the handlers from collaborators reduced to the two properties given here.
 */
import { expect, test } from 'vitest'
import '#contract/all'
import { aField, anEntry, taskFields } from '#shared/entries/testing'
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
  // The first `entry` in `details` is compared with the uuids of the payload: "b" finds Pretzels,
  // while undefined matches nothing and leaves the first entry, Rolls.
  const error = new TavrikError('ENTRY_OUT_OF_SIGHT', undefined, undefined, details).toRecord()
  expect(CREATE_LIST_ENTRIES_BULK?.getErrorMessage?.(state, action as never, error)).toMatchObject({
    translateValues: { displayString },
  })
})

test('an entry that refers to one of a list that is not on this device names it as its neighbours do', () => {
  const order = aField('References', 'order', { elementData: { childList: { id: 2 } } })
  const door = { uuid: 'door', listId: 2, displayString: 'Front door' }
  const { state: held } = State.empty.change(step => {
    step.set('LIST_ELEMENT', { listId: 1, uuid: order.uuid }, order)
    // The title of the door is held nowhere but in this neighbour, as list 2 has no entries in the
    // state. "hidden" stands in no neighbour either, so it comes out as denied.
    const sanding = anEntry('sanding', { order_references: ['door'], order_references_sort: [door] })
    step.set('LIST_ENTRY', { listId: 1, uuid: 'sanding' }, sanding)
  })
  const collaborators = { settings: { appType: 'base' }, inMemoryDb: { onChange() {} } } as unknown as Collaborators
  const { CREATE_LIST_ENTRY } = makeHandlers(collaborators)
  const { state } = held.change(step =>
    CREATE_LIST_ENTRY?.optimistic?.(step, {
      identifiers: { listId: 1, uuid: 'paint' },
      payload: { order_references: ['door', 'hidden'] },
      timestamp: '2031-03-03T12:00:00.000Z',
    } as never),
  )
  expect(state.get('LIST_ENTRY', { listId: 1, uuid: 'paint' })).toMatchObject({
    order_references_sort: [door, { uuid: 'hidden', ACCESS_DENIED: true }],
  })
})
