import { memoize } from 'es-toolkit'
import { defineResource } from '../resource'
import { findVisibleList, readSeen } from './visible-list'

export default defineResource('LIST_ENTRY', {
  read: readSeen,
  openReader(from) {
    const sightOf = memoize((listId: number) => findVisibleList(from, listId))
    return ({ listId, uuid }) => {
      const sight = sightOf(listId)
      const entry = sight?.list.get(uuid)
      return entry && sight?.sees(entry) ? sight.show(entry) : undefined
    }
  },
})
