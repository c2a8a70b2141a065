import { getEntryDisplayString } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { isListNotesList } from '#shared/lists/resource-types'
import { nameFromText } from '#shared/notebook/plain-text'

/** What an entry is called among those of other lists. The blocks of notebooks hold markup, and name others by their ids. */
export const nameOfEntry = (entry: Pick<ListEntry, 'displayString' | 'id'>, list: List | null | undefined): string =>
  getEntryDisplayString(
    list && isListNotesList(list) ? { ...entry, displayString: nameFromText(entry.displayString ?? '') } : entry,
    list ?? undefined,
  )
