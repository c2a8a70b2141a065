import { getLanguage, type Observable, ObservableValue, type Scope, text } from '#client/core'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { User } from '#contract/users'
import { getLocalizedUserSettings, getUserSettingsWithDefaults } from '#shared/settings/settings'
import type { TaskData } from '#shared/tasks/tasks'
import type { CellContext } from './field-view'

const minute = 60_000

/** A value that changes with every full minute. */
export function followNow(scope: Scope): Observable<number> {
  const now$ = ObservableValue(Date.now())
  const wait = () =>
    scope.after(minute - (Date.now() % minute), () => {
      now$.setValue(Date.now())
      wait()
    })
  wait()
  return now$.readOnly()
}

/** How the person at the screen reads values. Guests read them as people of their language do. */
export function makeReader(
  scope: Scope,
  taskData$: Observable<TaskData | null>,
  canEdit$: Observable<boolean>,
): Observable<CellContext> {
  const { currentUser, entry, dispatch } = scope.service('TavrikStore')
  const toasts = scope.service('ToastService')
  const user$ = ObservableValue<User | null>(null)
  currentUser()
    .load()
    .then(user$.setValue.bind(user$), () => {})
  scope.own(currentUser().subscribe(user => user$.setValue(user)))
  const now$ = followNow(scope)
  /** What was typed stands in the message until it is saved. */
  const save = ({ listId, uuid }: ListEntry, values: NewEntry): Promise<unknown> =>
    dispatch(entry({ listId, uuid }).update(values)).catch(error => {
      console.error('A value was not saved', error)
      const typed = Object.values(values).find(value => ['string', 'number'].includes(typeof value))
      toasts.error(text('CONTROLS.NOT_SAVED'), {
        message: typed === undefined ? text('CONTROLS.IS_AS_BEFORE') : String(typed),
        action: { title: text('CONTROLS.TRY_AGAIN'), onPress: () => void save({ listId, uuid } as ListEntry, values) },
      })
      return false
    })
  return scope.ComputedObservableValue([user$, taskData$, canEdit$], (user, taskData, canEdit) => ({
    isReadOnly: !canEdit,
    settings: getUserSettingsWithDefaults({ ...getLocalizedUserSettings(getLanguage()), ...user?.settings }),
    timezone: user?.timezone,
    taskData,
    now$,
    save,
  }))
}
