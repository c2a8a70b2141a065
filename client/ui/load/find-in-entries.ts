import type { Scope } from '#client/core'
import type { User } from '#contract/users'
import { filterTermModi } from '#shared/constants/data-model/filters'
import { typeNameOf } from '#shared/entries/rules'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'

/** Somebody as an entry of the list names them, in any of its fields for people. */
export async function findInEntries(scope: Scope, listId: number, id: number): Promise<User | undefined> {
  const store = scope.service('TavrikStore')
  const listElements = await store.elements({ listId }).load()
  const fields = listElements.filter(element => typeNameOf(element) === 'Persons')
  if (!fields.length) return undefined
  const { term, filterTree } = makeFilterTreeBuilder({ listElements })
  const terms = fields.map(field => term({ elementId: field.id, modus: filterTermModi.CONTAINS, value: [id] }))
  const filter = filterTree({ operator: 'OR', terms })
  const { listEntries } = await store.entries({ listId }).loadForListView({ filter, limit: 1 })
  const named = fields.flatMap(({ uuid }) => listEntries[0]?.[`${uuid}_persons_sort`] ?? []) as User[]
  return named.find(person => person.id === id)
}
