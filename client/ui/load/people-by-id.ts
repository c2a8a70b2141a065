import { keepTrying, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { User } from '#contract/users'

/** So many are asked for one by one. */
const maxStrangers = 50

interface KnownPeople {
  known$: Observable<ReadonlyMap<number, User>>
  /** Before, nobody is asked for who may be among the known ones in a moment. */
  isAnswered$: Observable<boolean>
  /** Its entries name people to guests, who can't ask for them otherwise. */
  listId?: number | undefined
}

/**
 * Finds people in a drawing or a computed value. Guests are told of nobody but the people of their list, and not of all who
 * have tasks in it: those are asked for as they turn up. Without an answer they have no name.
 */
export function findPeopleById(
  scope: Scope,
  { known$, isAnswered$, listId }: KnownPeople,
): (id: number) => User | undefined {
  const store = scope.service('TavrikStore')
  const { currentUser$ } = scope.service('AuthenticationService')
  const strangers$ = ObservableValue<ReadonlyMap<number, User>>(new Map())
  const asked = new Set<number>()
  async function askFor(id: number): Promise<void> {
    const isGuest = !peek(currentUser$)
    if (scope.isEnded || peek(known$).has(id) || (isGuest && listId === undefined)) return
    const user = isGuest
      ? await import('./find-in-entries').then(file => file.findInEntries(scope, listId as number, id))
      : await store.user({ id }).load()
    if (user) strangers$.setValue(new Map(peek(strangers$)).set(id, user))
  }
  return id => {
    const user = known$.getValue().get(id) ?? strangers$.getValue().get(id)
    if (!user && !asked.has(id) && asked.size < maxStrangers) {
      asked.add(id)
      // The page is being drawn.
      queueMicrotask(
        () =>
          scope.isEnded ||
          scope.own(
            ObservableValue.when(
              isAnswered$,
              keepTrying(scope, () => askFor(id)),
            ),
          ),
      )
    }
    return user
  }
}
