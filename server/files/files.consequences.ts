import { defineConsequences } from '../consequences'
import { endHolds, openHolding } from './holds'
import { fileHolders } from './rights'
import { sweepFiles } from './sweep'

export default defineConsequences({
  /**
   * When all is recorded that follows. What entries and documents name is noted where they are written: their changes don't
   * tell of all of it.
   */
  schedule({ database, caller, now, changes }) {
    const holding = openHolding({ database, caller, now })
    for (const { resource, after } of changes) {
      const holder = fileHolders.find(({ records }) => records?.resources.includes(resource))
      if (!holder?.records || !after) continue
      const { findNamed, shownIn, findSource } = holder.records
      const record = { holder: holder.table, holderId: (after as { id: number }).id }
      const named = findNamed(after)
      if (!named) endHolds(database, record)
      for (const [part, names] of Object.entries(named ?? {}))
        holding.note({ ...record, part, names, ...shownIn?.(after, part), source: findSource?.(after) })
    }
    holding.settle()
  },
  tell: ({ runtime }) => sweepFiles(runtime),
})
