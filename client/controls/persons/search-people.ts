import { ObservableValue, peek, type Scope } from '#client/core'
import type { User } from '#contract/users'
import { latest } from '../latest'

const mostFound = 50
/** In milliseconds, after the last key. */
const searchPause = 100

/** The people whose names fit what is typed: those of a list, or all whom the user knows. */
export function searchPeople(scope: Scope, listId: number | undefined, excludedUserIds: readonly number[] = []) {
  const store = scope.service('TavrikStore')
  const excluded = new Set(excludedUserIds)
  const users$ = ObservableValue<readonly User[]>([])
  const isLoading$ = ObservableValue(true)
  const query$ = ObservableValue('')
  const search = latest(async (query: string): Promise<readonly User[]> => {
    if (listId === undefined) return store.users().search({ query, includeSelf: true })
    // Those who are left out must not take the place of others.
    const { users } = await store.listUsers({ listId }).search({ query, limit: mostFound + excluded.size })
    return users
  })
  const find = async (query: string) => {
    const found = await search(query.trim()).catch(error => console.error('Nobody could be searched', error))
    if (found) users$.setValue(found.filter(({ id }) => !excluded.has(id)).slice(0, mostFound))
    isLoading$.setValue(false)
  }
  void find(peek(query$))
  scope.own(scope.DebouncedObservableValue(query$, searchPause).onChange(query => void find(query)))
  return { users$, isLoading$, query$ }
}
