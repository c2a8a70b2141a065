import { findOut, joinNames, joinSentences, type Services, text } from '#client/core'
import type { Dependents } from '#contract/dependents'
import type { List } from '#contract/lists'

type Fate = 'archived' | 'emptied' | 'deleted' | 'copied'

const sayings: Readonly<Record<Fate, (dependents: Dependents) => (string | false)[]>> = {
  // Sums go on counting what is archived.
  archived: ({ automations }) => [
    automations.length > 0 && text('PLACES.AUTOMATIONS_STOP', { automations: joinNames(automations) }),
  ],
  // The archive, of entries that are deleted for good.
  emptied: ({ totals }) => [totals.length > 0 && text('PLACES.TOTALS_CHANGE', { formulas: joinNames(totals) })],
  deleted: ({ automations, totals }) => [
    totals.length > 0 && text('PLACES.TOTALS_GO', { formulas: joinNames(totals) }),
    automations.length > 0 && text('PLACES.AUTOMATIONS_STOP', { automations: joinNames(automations) }),
  ],
  copied: ({ unreadable }) => [
    unreadable.length > 0 && text('PLACES.TOTALS_NOT_COPIED', { formulas: joinNames(unreadable) }),
  ],
}

/** What happens elsewhere when lists are archived, lose entries for good, are deleted or copied. Empty where nothing does. */
export async function describeDependents(
  store: Pick<Services['TavrikStore'], 'findDependents'>,
  lists: readonly Pick<List, 'id'>[],
  fate: Fate,
): Promise<string> {
  const asking = store.findDependents({ listIds: lists.map(({ id }) => id) })
  const found = await findOut(asking, { automations: [], totals: [], unreadable: [] })
  return found ? joinSentences(sayings[fate](found)) : text('PLACES.DEPENDENTS_UNKNOWN')
}
