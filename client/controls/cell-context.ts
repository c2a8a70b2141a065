import { defineContext, findService, type Observable, ObservableValue, type Scope, text } from '#client/core'
import { closeOnceChanged } from '#client/shell'
import type { NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { getTaskData, type TaskData } from '#shared/tasks/tasks'
import { isMarkup, withoutMarkup } from '#shared/text/without-markup'
import { followNow } from './date/follow-now'
import type { CellContext } from './field-view'

/** Whoever shows several values of a list makes one context, and offers it to what stands inside. */
export const CellContextContext = defineContext<Observable<CellContext>>('cell context')

/**
 * How the user at the screen reads the values of one list. Guests read them as people of their language do.
 * Make one for a list, not one for a cell.
 */
export function makeCellContext(
  scope: Scope,
  taskData$: Observable<TaskData | null>,
  canEdit$: Observable<boolean>,
  findSearchedTexts?: CellContext['findSearchedTexts'],
): Observable<CellContext> {
  const { entry, dispatch } = scope.service('TavrikStore')
  const { currentUser$, userSettings$ } = scope.service('AuthenticationService')
  const toasts = scope.service('ToastService')
  const now$ = followNow(scope)
  const reminders = findService(scope, 'ReminderService')
  const listsById$ = findService(scope, 'WorkspacesAndListsLiveCache')?.listsById$
  const findList: CellContext['findList'] = id => listsById$?.getValue()[id]
  const findReminder: CellContext['findReminder'] = (entry, { id }) =>
    entry.id === undefined || id === undefined ? undefined : reminders?.findReminder(entry.id, id)

  /** What was typed stands in the message until it is saved. */
  const save: CellContext['save'] = ({ listId, uuid }, values) =>
    dispatch(entry({ listId, uuid }).update(values)).catch(error => {
      if (error instanceof TavrikError && error.isDecided) return false
      console.error('A value was not saved', error)
      const typed = readTyped(values)
      const toast = toasts.error(text('CONTROLS.NOT_SAVED'), {
        message: typed === undefined ? text('CONTROLS.IS_AS_BEFORE') : String(typed),
        action: { title: text('CONTROLS.TRY_AGAIN'), onPress: () => void save({ listId, uuid }, values) },
      })
      closeOnceChanged(scope, toast, { listId, uuid }, fieldsOf(values))
      return false
    })
  return scope.ComputedObservableValue(
    [currentUser$, userSettings$, taskData$, canEdit$],
    (user, settings, taskData, canEdit) => ({
      isReadOnly: !canEdit,
      settings,
      timezone: user?.timezone,
      taskData,
      now$,
      findReminder,
      findSearchedTexts,
      findList,
      save,
    }),
  )
}

/** The context that is offered here; for a field on its own, such as in a dialog over its cell, one is made. */
export function cellContextAround(scope: Scope, list$: Observable<List>): Observable<CellContext> {
  const offered = scope.find(CellContextContext)
  if (offered) return offered
  const { elements } = scope.service('TavrikStore')
  const listId$ = scope.ComputedObservableValue(() => list$.getValue()?.id)
  const listElements$ = scope.AsyncComputedObservableValue(
    [listId$],
    async listId => (listId === undefined ? [] : elements({ listId }).load()),
    [] as readonly ListElement[],
  )
  const taskData$ = scope.ComputedObservableValue([list$, listElements$], (list, listElements) =>
    list ? getTaskData({ list, listElements }) : null,
  )
  return makeCellContext(scope, taskData$, ObservableValue(true))
}

const fieldsOf = (values: NewEntry): string[] => Object.keys(values).map(name => name.slice(0, name.indexOf('_')))

function readTyped(values: NewEntry): string | number | undefined {
  const typed = Object.values(values).find(value => typeof value === 'string' || typeof value === 'number')
  return typeof typed === 'string' && isMarkup(typed) ? withoutMarkup(typed) : typed
}
