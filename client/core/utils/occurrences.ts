/** Entries that a recurrence rule foresees: shown like others, but not stored yet. */
import type { ListEntry } from '#contract/entries'

type Occurring = Pick<ListEntry, 'occurrence'>

export const isVirtualOccurrence = ({ occurrence }: Occurring): boolean => Boolean(occurrence) && !occurrence?.id

/** They have no uuid of their own to be told apart by. */
export const getUniqueKeyForVirtualOccurrence = ({ occurrence }: Occurring): string =>
  `${occurrence?.ruleId}-${occurrence?.sequence}`
