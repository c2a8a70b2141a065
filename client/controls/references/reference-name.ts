import { getListEntryNameForList, text } from '#client/core'
import type { EntryReference } from '#contract/entries'
import type { List } from '#contract/lists'
import { shorten } from '#shared/text/shorten'

/** What an entry is called: its own words, else "Task 17". */
export const getEntryDisplayString = (
  entry: Pick<EntryReference, 'displayString' | 'id'>,
  list?: Pick<List, 'itemName' | 'itemNamePlural'> | null,
): string => entry.displayString || [getListEntryNameForList({ list: list as List }), entry.id].join(' ').trim()

const cellLength = 30

/** The same, short enough for a cell. An entry that the user may not read has no name. */
export const getReferenceName = (reference: EntryReference): string =>
  reference.ACCESS_DENIED ? text('ERRORS.FORBIDDEN.NAME') : shorten(getEntryDisplayString(reference), cellLength)
