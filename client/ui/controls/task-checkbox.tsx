import {
  component,
  findService,
  isVirtualOccurrence,
  nameInSentence,
  type Observable,
  ObservableValue,
  tavrikIsOnMobile,
  text,
  writeWithName,
} from '#client/core'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { TaskData } from '#shared/tasks/tasks'
import { Button } from '../button/button'
import { changeByTouch } from '../touch/changed-by-touch'
import { Checkbox } from './box'
import { type TaskState, taskStateOf } from './task'

interface TaskCheckboxProps {
  entry$: Observable<ListEntry>
  /** Null for a moment, when a row is used again for an entry of another list. */
  taskData$: Observable<TaskData | null>
  /** Says what the list calls an entry. */
  list$?: Observable<List>
  /** For views that are grouped by stage: the entry moves to its new group. */
  reorderOnCheck?: boolean
  /** Whoever presses it hears that they may only read. */
  isReadOnly?: boolean
  onChange?: (isDone: boolean) => void
}

/** Completes an entry of a task list, or opens it again. One that waits for others shows that instead. */
export const TaskCheckbox = component<TaskCheckboxProps>('tavrikUiTaskCheckbox', (props, scope) => {
  const { entry$, taskData$, list$, reorderOnCheck$, onChange } = props
  let last: TaskState = { isDone: false, isMilestone: false, openDependencies: 0 }
  const state$ = scope.DistinctObservableValue(() => {
    const taskData = taskData$.getValue()
    if (taskData) last = taskStateOf(entry$.getValue(), taskData)
    return last
  })
  const isDone$ = scope.ComputedObservableValue(() => state$.getValue().isDone)
  scope.own(isDone$.onChange(isDone => onChange(isDone)))
  // The next entry of a row that is used again may be as open as the one that was just ticked there.
  const uuid$ = scope.DistinctObservableValue(() => entry$.getValue().uuid)
  const isTicked$ = ObservableValue(false)
  scope.own(ObservableValue.stream([isDone$, uuid$], isDone => isTicked$.setValue(isDone)))

  function toggle(willBeDone: boolean) {
    if (!tavrikIsOnMobile) return tick(willBeDone)
    const { displayString: title } = entry$.getValue()
    const stage = taskData$.getValue()?.[willBeDone ? 'done' : 'todo']?.name
    return changeByTouch(scope, () => tick(willBeDone), title && stage ? writeWithName(title, stage) : undefined)
  }
  const tick = (willBeDone: boolean) => {
    const entry = entry$.getValue()
    // A repetition that nobody has touched yet is no entry of its own.
    if (isVirtualOccurrence(entry) || scope.service('TavrikGlobalEventService').didCursorMoveDuringLastClick())
      return false
    if (props.isReadOnly$.getValue()) {
      const title = text('DETAILS_VIEW.ONLY_READER')
      findService(scope, 'ToastService')?.create({ title, timeout: 'reading', uniqueKey: 'read only' })
      return false
    }
    const taskData = taskData$.getValue()
    if (!taskData) return false
    const { listElement, listElementKey, todo, done } = taskData
    const stage = [(willBeDone ? done : todo)?.id as number]
    const sounds = findService(scope, 'SoundService')
    if (willBeDone && sounds?.isSoundEnabled()) void sounds.playTaskCompleteSound().catch(() => {})
    const identifiers = { listId: entry.listId, uuid: entry.uuid }
    const store = scope.service('TavrikStore')
    if (!reorderOnCheck$.getValue()) {
      const values: EntryValues = {}
      values[listElementKey] = stage
      return store.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload: values })
    }
    // What is opened again goes to the end of its group, where it is in nobody's way.
    const payload = {
      valuesX: stage,
      elementIdX: listElement.id,
      beforeAnchorUuid: null,
      shouldBeLastInGroup: !willBeDone,
    }
    // Whoever ticks a task has not moved it.
    return store.dispatch(
      { action: 'REORDER_LIST_ENTRY', identifiers, payload },
      { undoAs: { action: 'UPDATE_LIST_ENTRY' } },
    )
  }
  const drawBlocked = (count: number) => {
    const reason = text('DEPENDENCIES.PENDING_PREVIOUS_DEPENDENCIES', { count })
    return (
      <Button
        class="tavrik-ui-task-checkbox ui-check-blocked"
        kind="quiet"
        size="s"
        icon="hourglass"
        label={reason}
        onPress={() => scope.service('TavrikConfirmService').alert({ text: reason })}
      />
    )
  }

  return () => {
    const { isDone, isMilestone, openDependencies } = state$.getValue()
    if (openDependencies) return drawBlocked(openDependencies)
    const { todo, done } = taskData$.getValue() ?? {}
    const isReadOnly = props.isReadOnly$.getValue()
    const [stage, next] = isDone ? [done, todo] : [todo, done]
    const todoOrDoneCategoryName = (next?.name ?? '').toLowerCase()
    const title = text('LIST_ENTRIES.MARK_ENTRY_AS', {
      entryName: nameInSentence(list$.getValue()),
      todoOrDoneCategoryName,
      isDone: String(isDone),
    })
    return (
      <Checkbox
        isTask
        isMilestone={isMilestone}
        // It stays: whether the box is ticked says the rest.
        label={done?.name ?? title}
        hint={isReadOnly ? stage?.name : title}
        value$={isTicked$}
        isReadOnly={isReadOnly && isVirtualOccurrence(entry$.getValue())}
        isFixed={isReadOnly}
        onChange={toggle}
      />
    )
  }
})
