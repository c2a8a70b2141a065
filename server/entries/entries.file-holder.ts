import { memoize } from 'es-toolkit'
import { defineFileHolders } from '../files/holder'
import { permits } from '../rights/rights'
import { openStoredReadScope } from './stored-read-scope'

/** What they name is noted where they are written: not every change of an entry is told. */
export default defineFileHolders({
  table: 'entries',
  openReader(from) {
    const sightOf = memoize((listId: number) => openStoredReadScope(from, listId))
    return ({ listId, holderId, part }) => {
      const sight = sightOf(listId as number)
      return (
        sight !== undefined &&
        permits(sight.right, 'getListFiles') &&
        sight.seesField(part) &&
        sight.seesEntry(holderId)
      )
    }
  },
})
