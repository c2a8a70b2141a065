import './entry-line.css'
import type { ComponentChildren } from 'preact'
import { text } from '#client/core'
import { classes, Icon, type IconName } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { FieldTypeName } from '#shared/elements/element-categories'
import { isElementAssignments, isElementDueDate, isElementStage } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'
import { getTaskData } from '#shared/tasks/tasks'
import type { CellContext } from '../field-view'
import { fieldViewOf } from '../field-views'
import { nameOfEntry } from '../references/entry-name'

interface EntryLineProps {
  entry: ListEntry
  list: List | null | undefined
  elements: readonly ListElement[]
  context: CellContext
  icon?: IconName
  /** In the place of the icon, such as a checkbox or an arrow. */
  left?: ComponentChildren
  /** Shown while the line is pointed at. */
  tools?: ComponentChildren
  /** At the end, before the fields. */
  right?: ComponentChildren
  /** How deep it lies below the others. */
  level?: number
  isDone?: boolean
  onPress?: (event: MouseEvent) => void
}

/** What says most about an entry in a few words. Of a task it is who does it until when. */
const findMostTelling = (elements: readonly ListElement[], isTask: boolean) => {
  if (isTask)
    return [elements.find(isElementDueDate), elements.find(isElementAssignments)].filter(
      element => element !== undefined,
    )
  // Performances of one play have one name: the evening tells which is meant.
  const firstOf = (name: FieldTypeName) => elements.find(element => typeNameOf(element) === name)
  const telling = [
    elements.find(isElementStage) ?? firstOf('Categories'),
    elements.find(isElementDueDate) ?? firstOf('Date'),
  ]
  return telling.filter(element => element !== undefined)
}

/**
 * In the place of an entry that the user may not read. Without tools: nobody can know what hangs on it, nor put it back.
 */
export const UnreadableLine = () => (
  <div class="tavrik-entry-line ui-muted">
    <span class="tavrik-entry-line__name">
      <Icon name="lock" />
      {text('CONTROLS.REFERENCES.ERRORS.ACCESS_DENIED')}
    </span>
  </div>
)

/** An entry as one line without a box: title and tools at the start, its stage and date at the end. */
export function EntryLine(props: EntryLineProps) {
  const { entry, list, elements, context, icon, left, tools, right, level, isDone, onPress } = props
  // The context is that of the list that refers to the entry, whose own list says whether it is done.
  const taskData = (list && getTaskData({ list, listElements: elements })) ?? context.taskData
  return (
    <article
      class={classes(
        'tavrik-entry-line',
        (isDone || entry.deprecated_at) && 'tavrik-entry-line--done',
        Boolean(right || tools) && 'tavrik-entry-line--detailed',
      )}
      style={level ? { '--ui-level': level } : undefined}
      data-entry={entry.uuid}
    >
      <h3 class="tavrik-entry-line__name">
        {left ?? (icon && <Icon name={icon} />)}
        <button type="button" class="tavrik-entry-line__title ui-truncate" dir="auto" onClick={onPress}>
          {nameOfEntry(entry, list)}
        </button>
      </h3>
      {tools && <span class="tavrik-entry-line__tools">{tools}</span>}
      {right}
      {entry.deprecated_at && (
        <span class="tavrik-entry-line__field ui-meta">{text('ELEMENTCATEGORIES.DEPRECATED_AT')}</span>
      )}
      {findMostTelling(elements, context.taskData !== null).map(element => {
        const view = fieldViewOf(element)
        return (
          <span key={element.uuid} class="tavrik-entry-line__field">
            {(view.Card ?? view.Cell)({ entry, element, context: { ...context, taskData } })}
          </span>
        )
      })}
    </article>
  )
}
