import { component, ObservableValue, peek } from '#client/core'
import { type CalendarDrags, CalendarEntriesPanel, type PanelMode } from '#client/viewModi/calendar'
import type { FilterTree } from '#contract/entries'
import type { CalendarSource } from '#contract/global-entries'
import type { List, ListElement } from '#contract/lists'

interface SourceEntriesProps {
  source: CalendarSource
  /** As they are now. Both are known while this is shown. */
  list: List
  dateElement: ListElement
  listElements: readonly ListElement[]
  filterTree: FilterTree | null
  /** The calendar shows the list by another date, too. */
  isOneOfMany: boolean
  drags: CalendarDrags
  onClose: () => void
}

/** The entries of one of the lists in a calendar over many, those without a date first: they are dragged onto a day. */
export const SourceEntries = component<SourceEntriesProps>('tavrikCalendarSourceEntries', (props, scope) => {
  const { list$, dateElement$, listElements$, filterTree$, onClose } = props
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const { listId, color = null } = peek(props.source$)
  const may = (permission: 'createListEntries' | 'updateListEntries') =>
    hasPermissionsInResource({ listId, permissions: [permission] })
  const source = {
    list$,
    dateElement$,
    listElements$,
    filterTree$,
    color,
    isOneOfMany: peek(props.isOneOfMany$),
    canEdit: () => may('updateListEntries'),
    canCreate: () => may('createListEntries'),
  }
  const mode$ = ObservableValue<PanelMode>('undated')
  return () => (
    <CalendarEntriesPanel
      source={source}
      drags={peek(props.drags$)}
      mode$={mode$}
      title={list$.getValue().name}
      onClose={onClose}
    />
  )
})
