import '../panels/sidepanel.css'
import { type Observable, peek, text } from '#client/core'
import { Avatar, DialogHeader, defineDialog, Empty } from '#client/ui'
import { type TimeAxis, unassignedFakeUser, type WorkloadCell, type WorkloadPerson } from '#client/viewModi/workload'
import { dateTimeFilterModi, filterTermModi } from '#shared/constants/data-model/filters'
import { getZone, writeDay } from '#shared/dates/zones'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { EntryRows } from '../entries/entry-rows'
import { type FieldsOfList, openGroupedEntries } from '../entries/grouped-entries'
import { endOfDay, type PersonalView } from '../frame/open-view'
import { NewEntryLine } from '../lists/new-entry-line'

interface WorkloadEntriesInput {
  frame: PersonalView
  axis: TimeAxis
  cell$: Observable<WorkloadCell | null>
  people$: Observable<readonly WorkloadPerson[]>
}

/** What somebody has to do in a period, and a line that gives them more. It follows the selected cell. */
export const WorkloadEntriesDialog = defineDialog<WorkloadEntriesInput>(
  'WorkloadEntriesDialog',
  { isForm: false, size: 'small', dockableAs: 'entriesSidepanel', preferredDockMode: 'outerRight' },
  (props, scope) => {
    const { cell$, people$ } = props
    const frame = peek(props.frame$)
    const axis = peek(props.axis$)
    const { findElement, buildFilterTree, lists$, isReady$ } = frame
    const formats = scope.service('FormatService')
    const { workspaces$ } = scope.service('WorkspacesAndListsLiveCache')
    /** While the panel closes, the last one. */
    let last = peek(cell$)
    const shown$ = scope.ComputedObservableValue(() => {
      last = cell$.getValue() ?? last
      return last
    })

    function getFilterTree({ listElements }: FieldsOfList) {
      const cell = shown$.getValue()
      const people = findElement('assignments', listElements)
      const date = findElement('dueDate', listElements)
      if (!cell || !people || !date) return null
      const { term, dateTerm } = makeFilterTreeBuilder({ listElements })
      const zone = getZone(axis.timezone$.getValue())
      const isNobody = cell.userId === unassignedFakeUser.id
      return buildFilterTree(
        [
          isNobody
            ? term({ elementId: people.id, modus: filterTermModi.EMPTY })
            : term({ elementId: people.id, value: [cell.userId] }),
          cell.days
            ? dateTerm({
                elementId: date.id,
                dateType: dateTimeFilterModi.CUSTOM,
                dateFrom: new Date(zone.startOf(cell.days.firstDay)).toISOString(),
                dateTo: endOfDay(cell.days.lastDay, zone),
              })
            : dateTerm({ elementId: date.id, dateType: dateTimeFilterModi.EMPTY }),
        ],
        listElements,
      )
    }
    const entries = openGroupedEntries(scope, {
      lists$,
      isReady$,
      getFilterTree,
      planned: {
        getDays: () => shown$.getValue()?.days,
        findDateElement: ({ listElements }) => findElement('dueDate', listElements),
      },
    })
    const offered$ = scope.ComputedObservableValue(() => {
      const ids = new Set(lists$.getValue().map(({ id }) => id))
      return workspaces$.getValue().flatMap(workspace => {
        const lists = workspace.lists?.filter(({ id }) => ids.has(id)) ?? []
        return lists.length ? [{ ...workspace, lists }] : []
      })
    })
    const getRecentIds = () => (frame.settings$.getValue().recentListIds ?? []) as readonly number[]

    function describeDays(): string {
      const days = shown$.getValue()?.days
      if (!days) return text('CALENDAR_VIEW.ENTRIES_PANEL.MODI.UNDATED')
      const [first, end] = [days.firstDay, days.lastDay].map(day => formats.formatDate(writeDay(day)))
      return first === end ? (first as string) : `${first} – ${end}`
    }
    return () => {
      const person = people$.getValue().find(({ id }) => id === shown$.getValue()?.userId)
      return (
        <>
          <DialogHeader
            title={
              <span class="tavrik-workload-entries__title">
                {person && <Avatar {...person} isDecoration />}
                {describeDays()}
                <span class="ui-meta ui-truncate">{person?.name}</span>
              </span>
            }
          />
          <EntryRows
            entries={entries}
            label={describeDays()}
            showsList
            isPanel
            lead={
              <NewEntryLine
                {...{ entries, getFilterTree, getRecentIds }}
                workspaces$={offered$}
                onListSelected={id => frame.saveSettings({ recentListIds: [id] })}
                complete={(values, listElements) => {
                  const workload = findElement('workload', listElements)
                  const key = `${workload?.uuid}_number` as const
                  return workload ? { [key]: 1, ...values } : values
                }}
              />
            }
            drawEmpty={() => <Empty icon="list" title={text('PERSONAL_VIEWS.NOTHING')} />}
          />
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    WorkloadEntriesDialog: typeof WorkloadEntriesDialog
  }
}
