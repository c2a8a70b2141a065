import { chunk } from 'es-toolkit'
import type { NewEntry } from '#contract/entries'
import { createEntries } from '#shared/entries/create'
import { defineEntryAction, mostAtOnce } from '../entry-action'
import { heldLists } from '../held-lists'
import { fillForSight, requireSight } from '../in-sight'

export default defineEntryAction(
  'CREATE_LIST_ENTRIES_BULK',
  (work, { identifiers: { listId }, payload, ...call }) => {
    const entries = payload.entries.map(entry => fillForSight(work, call, work.answers(entry as object)))
    return createEntries(work.step, { listId, entries }).map(({ uuid }) => {
      requireSight(work, uuid)
      return work.show(uuid)
    })
  },
  {
    divide({ database, user, identifiers: { listId }, payload }) {
      if (payload.entries.length <= mostAtOnce) return []
      const list = heldLists(database).open(listId)
      /** What this person has made of them already, before the server was stopped in the middle. */
      const isMade = ({ uuid = '' }: NewEntry) => user !== undefined && list.get(uuid)?.created_by === user.id
      return chunk(
        payload.entries.filter(entry => !isMade((entry ?? {}) as NewEntry)),
        mostAtOnce,
      ).map(entries => ({ entries }))
    },
    join: created => created.flat(),
  },
)
