import { expect, test } from 'vitest'
import type { Injector } from '#client/core'
import { ListFilter } from '#client/filters'
import type { ListFilter as StoredFilter } from '#contract/filters'
import { makeFilterDialogService } from './filter-dialog-service'

test('whoever makes a filter private keeps the terms that a colleague has saved since it was opened', async () => {
  let stored = {
    ...{ id: 1, uuid: 'posters', listId: 1, name: 'Posters', description: null, isPublic: true },
    filterTree: { AND: { TERMS: [] } },
  } as unknown as StoredFilter
  const services = {
    CollectionService: { getList: () => null, getElements: () => [] },
    TavrikStore: {
      listFilter: () => ({ update: (changes: Partial<StoredFilter>) => changes }),
      dispatch: async (changes: Partial<StoredFilter>) => {
        stored = { ...stored, ...changes }
        return stored
      },
    },
  }
  const filters = makeFilterDialogService({ get: (name: string) => services[name as never] } as unknown as Injector)
  const filter = ListFilter.deserializeFromJSON(stored, [])
  const before = filter.serializeToJSON()
  const theirs = { OR: { TERMS: [] } }
  stored = { ...stored, filterTree: theirs }
  filter.isPublic = false
  await filters.updateFilter(filter, before)
  expect(stored).toMatchObject({ name: 'Posters', isPublic: false, filterTree: theirs })
})
