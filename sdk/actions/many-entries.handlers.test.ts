import { keyBy } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import '#contract/all'
import { anEntry, taskFields } from '#shared/entries/testing'
import type { Collaborators, DataState, DataStep } from '../interfaces'
import { State } from '../storage/state'
import makeHandlers from './many-entries.handlers'

test('a change of more than can be taken back is not worked out to its end for that', () => {
  const listId = 1
  const stage = taskFields.find(({ uuid }) => uuid === 'stage')
  const uuids = Array.from({ length: 3000 }, (_, index) => `entry-${index}`)
  const { state } = State.empty.change(step => {
    for (const element of Object.values(keyBy(taskFields, ({ uuid }) => uuid)))
      step.set('LIST_ELEMENT', { listId, uuid: element.uuid }, element)
    for (const uuid of uuids) step.set('LIST_ENTRY', { listId, uuid }, anEntry(uuid, { stage_categories: [1] }))
  })
  const set = vi.fn()
  const data: DataState = {
    get: (resource, identifiers) => state.get(resource, identifiers),
    change: write =>
      state.change(step =>
        write({
          get: (resource, identifiers) => step.get(resource, identifiers),
          set(...given: Parameters<DataStep['set']>) {
            set()
            step.set(...given)
          },
        } as DataStep),
      ),
  }
  const undo = (listEntryUuids: string[], value: number) =>
    makeHandlers({} as Collaborators).BULK_ACTION_LIST_ENTRIES?.getUndoAction?.(data, {
      identifiers: { listId },
      payload: { listEntryUuids, listElementId: stage?.id, bulkAction: 'set', value: [value] },
      timestamp: new Date().toISOString(),
    } as never)

  expect(undo(uuids.slice(0, 1000), 3)).toHaveLength(1000)
  // Those that hold the value already don't count.
  expect(undo(uuids, 1)).toEqual([])
  set.mockClear()
  expect(undo(uuids, 3)).toBeNull()
  expect(set.mock.calls.length).toBeLessThan(1500)
})
