import { anyStringMatches, closestFirst, ObservableValue, peek, type Scope } from '#client/core'
import { faceOf } from '#client/ui'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { latest } from '../latest'
import { loadFormerPeople } from './former-people'

const maxFound = 50
/** In milliseconds, after the last key. */
const searchPause = 100

interface PeopleQuestion {
  listId: number | undefined
  excludedUserIds?: readonly number[] | undefined
  /** Those whom this field names are among them, also after they have left the list. */
  namedIn?: ListElement | undefined
}

/** The people whose names fit what is typed: those of a list, or all whom the user knows. */
export function searchPeople(scope: Scope, { listId, excludedUserIds, namedIn }: PeopleQuestion) {
  const store = scope.service('TavrikStore')
  const excluded = new Set(excludedUserIds)
  const formerPeople =
    namedIn && listId !== undefined
      ? loadFormerPeople(store, namedIn).catch(error => {
          console.error('Those who have left the list were not found', error)
          return []
        })
      : Promise.resolve([])
  const users$ = ObservableValue<readonly User[]>([])
  const query$ = ObservableValue('')
  /** For which words the people were found. */
  const answered$ = ObservableValue<string | undefined>(undefined)
  const isLoading$ = ObservableValue(true)
  const search = latest(async (query: string): Promise<readonly User[] | null> => {
    try {
      if (listId === undefined) return await store.users().search({ query, includeSelf: true })
      // Those who are left out must not take the place of others.
      const { users } = await store.listUsers({ listId }).search({ query, limit: maxFound + excluded.size })
      const others = (await formerPeople).filter(user => anyStringMatches([faceOf(user).name], query))
      return others.length ? [...users.slice(0, maxFound - others.length), ...others] : users
    } catch (error) {
      console.error('Nobody could be searched', error)
      return null
    }
  })
  const find = async (typed: string) => {
    const query = typed.trim()
    isLoading$.setValue(true)
    const found = await search(query)
    if (found === undefined) return
    if (found) {
      const offered = found.filter(({ id }) => !excluded.has(id)).slice(0, maxFound)
      users$.setValue(closestFirst(offered, query, user => [faceOf(user).name, user.username]))
      answered$.setValue(query)
    }
    isLoading$.setValue(false)
  }
  void find(peek(query$))
  scope.own(scope.DebouncedObservableValue(query$, searchPause).onChange(query => void find(query)))
  const isOutdated$ = scope.ComputedObservableValue(() => answered$.getValue() !== query$.getValue().trim())
  return { users$, isLoading$, isOutdated$, query$ }
}
