import { defineConsequences } from '../consequences'
import { holderParts } from './holder'
import { endHolds, openHolding } from './holds'
import { fileHolders } from './rights'
import { sweepFiles } from './sweep'

export default defineConsequences({
  /**
   * When all is recorded that follows. What entries and documents name is noted where they are written: their changes don't
   * tell of all of it.
   */
  schedule({ database, caller, now, changes }) {
    const writing = { database, caller, now }
    const [holding, returning] = [openHolding(writing), openHolding(writing, { isUndo: true })]
    for (const { resource, before, after } of changes) {
      const holder = fileHolders.find(({ records }) => records?.resources.includes(resource))
      if (!holder?.records || !after) continue
      const { findNamed, shownIn, findSource, endsWhenDeprecated } = holder.records
      const record = { holder: holder.table, holderId: (after as { id: number }).id }
      const hasEnded = (state: unknown) =>
        endsWhenDeprecated && Boolean((state as { deprecated_at?: string | null } | undefined)?.deprecated_at)
      const named = findNamed(after)
      if (!named) endHolds(database, record)
      const { note } = hasEnded(before) && !hasEnded(after) ? returning : holding
      for (const [part, names] of Object.entries(named ?? {}))
        note({
          ...record,
          part,
          names: hasEnded(after) ? [] : names,
          ...shownIn?.(after, part),
          source: findSource?.(after),
          isAttached: part === holderParts.enrichments,
        })
    }
    holding.settle()
    returning.settle()
  },
  tell: ({ runtime }) => sweepFiles(runtime),
})
