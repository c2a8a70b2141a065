/** How the columns and sections of a board are called: after their categories or people. */
import { joinNames, keepTrying, type Observable, ObservableValue, peek, type Scope, text } from '#client/core'
import { findPeopleById } from '#client/ui'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { isOfPeople, type Track } from './board/combinations'

export interface HeaderObject {
  id: number
  name: string
  color?: string
  person?: User
}

export interface TrackNames {
  objectsOf(element: ListElement, track: Track): readonly HeaderObject[]
  nameOf(element: ListElement, track: Track): string
}

export function makeTrackNames(
  scope: Scope,
  listId: number,
  elements$: Observable<readonly ListElement[]>,
): TrackNames {
  const store = scope.service('TavrikStore')
  const known$ = ObservableValue<ReadonlyMap<number, User>>(new Map())
  const isAnswered$ = ObservableValue(false)
  const findPerson = findPeopleById(scope, { known$, isAnswered$, listId })
  const take = (users: readonly User[]) =>
    known$.setValue(new Map([...peek(known$), ...users.map(user => [user.id, user] as const)]))
  let isAsked = false
  /** Only boards of people need them. Until they are there, somebody has no name. */
  function followPeople(): void {
    if (isAsked) return
    isAsked = true
    const users = store.listUsers({ listId })
    const load = keepTrying(scope, () =>
      users
        .load({ includeParentAccesses: true })
        .catch(() => users.load())
        .then(found => scope.isEnded || take(found))
        .finally(() => isAnswered$.setValue(true)),
    )
    load()
    scope.own(users.subscribe(load))
  }

  function objectsOf({ uuid, elementcategory }: ListElement, { ids }: Track): readonly HeaderObject[] {
    if (isOfPeople({ elementcategory })) {
      followPeople()
      return ids.map(id => {
        const person = findPerson(id)
        return { id, name: person?.displayname || person?.fullname || text('UNKNOWN_USER'), person }
      })
    }
    // The field as it is now: categories are renamed.
    const element = elements$.getValue().find(each => each.uuid === uuid)
    return ids.map(id => {
      const category = element?.elementData?.predefinedCategories?.find(each => each.id === id && !each.deprecated_at)
      return { id, name: category?.name ?? text('UNKNOWN_CATEGORY'), color: category?.colorHex }
    })
  }
  return {
    objectsOf,
    nameOf: (element, track) =>
      joinNames(objectsOf(element, track).map(({ name }) => name)) ||
      (isOfPeople(element) ? text('KANBAN_VIEW.NOBODY') : text('KANBAN_VIEW.WITHOUT_VALUE', { field: element.name })),
  }
}
