import { text } from '#client/core'
import type { EntryReference } from '#contract/entries'
import { shorten } from '#shared/text/shorten'
import type { CellContext } from '../field-view'
import { nameOfEntry } from './entry-name'

const cellLength = 30

/** What an entry is called, short enough for a cell. An entry that the user may not read has no name. */
export const getReferenceName = (reference: EntryReference, findList?: CellContext['findList']): string =>
  reference.ACCESS_DENIED
    ? text(reference.deprecated_at ? 'ELEMENTCATEGORIES.DEPRECATED_AT' : 'ERRORS.FORBIDDEN.NAME')
    : shorten(nameOfEntry(reference, findList?.(reference.listId)), cellLength)
