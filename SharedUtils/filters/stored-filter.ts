import { TavrikError } from '../errors/errors'
import { TooMuchEffort } from '../utils/effort'
import { isFilterTree } from './check-tree'
import type { EntryTest, FilterContext } from './context'
import { compileFilter } from './filter-entries'
import { withKnownModes } from './modes'

/**
 * For a filter that one person has stored and that is asked because of what another does. One that can't be read, or
 * that asks its field for what it doesn't say, is met by no entry: it neither fails for the other, nor lets all pass.
 */
export function compileStoredFilter(filter: unknown, context: FilterContext): EntryTest {
  if (filter == null) return () => true
  try {
    return isFilterTree(filter) ? withKnownModes(() => compileFilter(filter, context)) : () => false
  } catch (error) {
    if (!(error instanceof TavrikError) || error instanceof TooMuchEffort) throw error
    return () => false
  }
}
