/** A dashboard over many lists: that of home, of a person's own view, or of a workspace. */
import { type Observable, ObservableValue, type Scope } from '#client/core'
import { type EntryCondition, followFieldsOfLists } from '#client/personal-views'
import type { Dialog } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import type { SourceFilter } from '#shared/filters/source-filter'
import type { Dashboard } from '../framework/widgets'

interface Input {
  lists$: Observable<readonly List[]>
  workspace$?: Observable<Workspace | null | undefined>
  /** Whose entries a panel may show; null for all. */
  organizationId$: Observable<number | null | undefined>
  defaultSourceFilter$?: Observable<SourceFilter | null>
  canEdit$: Observable<boolean>
}

export const followListFields = (scope: Scope, lists$: Observable<readonly List[]>) =>
  followFieldsOfLists(
    scope,
    scope.DistinctObservableValue(() =>
      lists$.getValue().flatMap(({ id, isBuilding }) => (id === undefined || isBuilding ? [] : id)),
    ),
  )

export function openManyListsDashboard(scope: Scope, given: Input): Dashboard {
  const virtual = scope.service('VirtualElementsService')
  const dialogs = scope.service('TavrikUiDialogService')
  const virtualElements$ = scope.ComputedObservableValue(() => virtual.getVirtualElements())
  const workspace$ = given.workspace$ ?? ObservableValue(null)

  const restrictToListIds$ = ObservableValue<readonly number[] | null>(null)
  const virtualFilter$ = ObservableValue<FilterTree | null>(null)
  const condition$ = ObservableValue<EntryCondition | null>(null)
  let panel: Dialog | undefined
  scope.own(() => void panel?.cancel())
  return {
    scope: 'userView',
    lists$: given.lists$,
    fields$: followListFields(scope, given.lists$),
    virtualElements$,
    workspaceId$: scope.ComputedObservableValue(() => workspace$.getValue()?.id ?? null),
    defaultSourceFilter$: given.defaultSourceFilter$ ?? ObservableValue(null),
    canEdit$: given.canEdit$,
    /** The open panel takes the next figure. */
    showEntries({ filter, listIds, condition }) {
      restrictToListIds$.setValue(listIds?.length ? listIds : null)
      condition$.setValue(condition ?? null)
      virtualFilter$.setValue(filter ?? {})
      if (panel) return
      panel = dialogs.createDialog('GlobalEntriesSidepanel', {
        restrictToListIds$,
        virtualFilter$,
        virtualElements$,
        workspace$,
        organizationId$: given.organizationId$,
        condition$,
      })
      const forget = () => {
        panel = undefined
      }
      panel.open().then(forget, forget)
    },
  }
}
