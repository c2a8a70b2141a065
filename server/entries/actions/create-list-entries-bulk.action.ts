import type { NewEntry } from '#contract/entries'
import { createEntries } from '#shared/entries/create'
import { defineEntryAction, divideEntries } from '../entry-action'
import { heldLists } from '../held-lists'

export default defineEntryAction(
  'CREATE_LIST_ENTRIES_BULK',
  (work, { identifiers: { listId }, payload }) => {
    const entries = payload.entries.map(entry => work.answers(entry as object))
    return createEntries(work.step, { listId, entries }).map(({ uuid }) => work.show(uuid))
  },
  {
    divide({ database, user, identifiers: { listId }, payload }) {
      const entries = payload.entries.map(entry => (entry ?? {}) as NewEntry)
      if (divideEntries(entries).length <= 1) return []
      const list = heldLists(database).open(listId)
      /** What this person has made of them already, before the server was stopped in the middle. */
      const isMade = ({ uuid = '' }: NewEntry) => user !== undefined && list.get(uuid)?.created_by === user.id
      return divideEntries(entries.filter(entry => !isMade(entry))).map(part => ({ entries: part }))
    },
    join: created => created.flat(),
  },
)
