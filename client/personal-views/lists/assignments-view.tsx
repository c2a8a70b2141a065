/** What somebody has to do, in all lists: oneself, unless another person is chosen. */
import { uniq } from 'es-toolkit'
import { component, type Observable, peek, text } from '#client/core'
import { AssignedToMeFilter, tavrikAssignedToUserId$ } from '#client/lists/tags'
import { Button, Empty, followCollaborators, Notice } from '#client/ui'
import type { PublicUser } from '#contract/accounts'
import type { Workspace } from '#contract/lists'
import type { MatchingAccesses } from '#contract/people'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { EntryRows } from '../entries/entry-rows'
import { type FieldsOfList, openGroupedEntries } from '../entries/grouped-entries'
import { openPersonalView, type PersonalViewProps } from '../frame/open-view'
import { ViewFrame } from '../frame/view-frame'
import { entryExport } from '../pdf/entry-export'
import { NewEntryLine } from './new-entry-line'
import { drawNothing } from './nothing-due'
import { byDueDate, whatIsDueFirst } from './order-tool'

const maxRecent = 5

export const AssignmentsView = component<PersonalViewProps>('tavrikUserAssignmentsView', ({ initialView$ }, scope) => {
  const frame = openPersonalView(scope, peek(initialView$))
  const { view, settings$, saveSettings } = frame
  const store = scope.service('TavrikStore')
  const urls = scope.service('TavrikUrlService')
  const appConfig = scope.service('appConfig')
  const { currentUser$, getUserSettings, updateUserSettings } = scope.service('AuthenticationService')
  const { workspaces$ } = scope.service('WorkspacesAndListsLiveCache')

  const asked = Number(peek(urls.state$).params.assignedToUserId ?? Number.NaN)
  tavrikAssignedToUserId$.setValue(Number.isInteger(asked) ? asked : undefined)
  scope.own(
    tavrikAssignedToUserId$.onChange(id => {
      void urls.goToState({ name: '.', params: { assignedToUserId: id ?? null }, options: { location: 'replace' } })
    }),
  )
  scope.own(() => tavrikAssignedToUserId$.setValue(undefined))
  const userId$ = scope.ComputedObservableValue(() => tavrikAssignedToUserId$.getValue() ?? currentUser$.getValue()?.id)
  const users$ = followCollaborators(scope) as Observable<readonly PublicUser[]>

  function getFilterTree({ list, listElements }: FieldsOfList) {
    const people = frame.findElement('assignments', listElements)
    const userId = userId$.getValue()
    if (!people || userId === undefined) return null
    const filterBuilder = makeFilterTreeBuilder({ listElements })
    const terms = appConfig.getInContext('additionalFilterTerms', { view, list, listElements, filterBuilder }) ?? []
    const isAssigned = filterBuilder.term({ elementId: people.id, modus: 'contains', value: [userId] })
    return frame.buildFilterTree([...terms, isAssigned], listElements)
  }
  const entries = openGroupedEntries(scope, {
    lists$: frame.lists$,
    isReady$: frame.isReady$,
    getFilterTree,
    getOrderBy: () => whatIsDueFirst,
  })

  // ---- New entries: for others only where they see them.
  const shared$ = scope.AsyncComputedObservableValue(
    [userId$],
    async (userId): Promise<MatchingAccesses | null> =>
      userId === undefined || userId === peek(currentUser$)?.id
        ? null
        : store.currentUser().loadMatchingAccesses({ userId }),
    null,
  )
  const offered$ = scope.ComputedObservableValue((): readonly Workspace[] => {
    const shared = shared$.getValue()
    const shown = new Set(frame.lists$.getValue().map(({ id }) => id))
    return workspaces$.getValue().flatMap(workspace => {
      const isShared = !shared || shared.workspaceIds.includes(workspace.id)
      const lists = (workspace.lists ?? []).filter(
        ({ id }) => shown.has(id) && (isShared || shared?.listIds.includes(id)),
      )
      return lists.length ? [{ ...workspace, lists }] : []
    })
  })
  type Recent = Readonly<Record<number, readonly number[]>>
  const readRecent = () => (settings$.getValue().recentListIdsPerUserMap ?? {}) as Recent
  const getRecentIds = () => readRecent()[userId$.getValue() ?? Number.NaN] ?? []
  function rememberList(id: number): void {
    const known = new Set(peek(frame.lists$).map(list => list.id))
    const ids = uniq([id, ...getRecentIds()]).filter(each => known.has(each))
    saveSettings({
      recentListIdsPerUserMap: { ...readRecent(), [peek(userId$) as number]: ids.slice(0, maxRecent) },
    })
  }

  // Whom somebody has chosen comes first the next time.
  scope.own(
    tavrikAssignedToUserId$.onChange(id => {
      if (id === undefined || id === peek(currentUser$)?.id) return
      const recent = (peek(settings$).recentUserIds ?? []) as readonly number[]
      if (recent[0] !== id) saveSettings({ recentUserIds: uniq([id, ...recent]).slice(0, maxRecent) })
    }),
  )

  const exporting = entryExport(scope, frame, entries)
  const lead = () => (
    <>
      {!getUserSettings().userAssignmentsInfoDismissed && (
        <Notice
          action={
            <Button size="s" onPress={() => void updateUserSettings({ userAssignmentsInfoDismissed: true })}>
              {text('PERSONAL_VIEWS.GOT_IT')}
            </Button>
          }
        >
          {text('PERSONAL_VIEWS.ASSIGNMENTS_INFO')}
        </Notice>
      )}
      <NewEntryLine
        {...{ entries, getFilterTree, getRecentIds }}
        workspaces$={offered$}
        onListSelected={rememberList}
      />
    </>
  )
  return () => (
    <ViewFrame frame={frame} tabs={<AssignedToMeFilter users$={users$} />} menu={exporting.items}>
      <EntryRows
        entries={entries}
        label={view.name}
        showsList
        sortedBy={() => byDueDate(frame)?.virtualElement.name}
        lead={lead()}
        drawEmpty={() =>
          drawNothing(frame, <Empty icon="user-check" title={text('PERSONAL_VIEWS.NOTHING_ASSIGNED')} />)
        }
      />
    </ViewFrame>
  )
})
