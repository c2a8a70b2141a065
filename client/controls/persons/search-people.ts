import { anyStringMatches, closestFirst, load, ObservableValue, peek, type Scope } from '#client/core'
import { faceOf } from '#client/ui'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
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
  const formerPeople = load(scope, async () =>
    namedIn && listId !== undefined ? loadFormerPeople(store, namedIn) : [],
  )
  const users$ = ObservableValue<readonly User[]>([])
  const query$ = ObservableValue('')
  /** For which words the people were found. */
  const answered$ = ObservableValue<string | undefined>(undefined)
  async function search(typed: string): Promise<void> {
    const query = typed.trim()
    const found = await find(query)
    // People have typed on.
    if (query !== peek(asked$).trim()) return
    const offered = found.filter(({ id }) => !excluded.has(id)).slice(0, maxFound)
    users$.setValue(closestFirst(offered, query, user => [faceOf(user).name, user.username]))
    answered$.setValue(query)
  }
  async function find(query: string): Promise<readonly User[]> {
    if (listId === undefined) return store.users().search({ query, includeSelf: true })
    // Those who are left out must not take the place of others.
    const { users } = await store.listUsers({ listId }).search({ query, limit: maxFound + excluded.size })
    await formerPeople.whenSettled()
    const former = peek(formerPeople.state$)
    const others =
      former.at === 'loaded' ? former.value.filter(user => anyStringMatches([faceOf(user).name], query)) : []
    return others.length ? [...users.slice(0, maxFound - others.length), ...others] : users
  }
  const asked$ = scope.DebouncedObservableValue(query$, searchPause)
  const { isLoading$, failure$ } = load(scope, [asked$], search)
  const isOutdated$ = scope.ComputedObservableValue(() => answered$.getValue() !== query$.getValue().trim())
  const hasFailed$ = scope.ComputedObservableValue(() => failure$.getValue() !== undefined)
  return { users$, isLoading$, isOutdated$, hasFailed$, query$ }
}
