/** Which lists a widget draws on: those of the dashboard, unless it chooses its own. */
import type { Observable, Scope } from '#client/core'
import type { List } from '#contract/lists'
import type { SourceFilter } from '#shared/filters/source-filter'
import type { Dashboard, WidgetDefinition, WidgetRecord } from './widgets'

type Settings = Readonly<Record<string, unknown>> | null | undefined

export function sourceFilterOf(settings: Settings, ofDashboard: SourceFilter | null): SourceFilter | null {
  if (ofDashboard && settings?.overrideDefaultSourceFilter !== true) return ofDashboard
  return (settings?.sourceFilter as SourceFilter | null | undefined) ?? null
}

export function followSupportedLists(
  scope: Scope,
  { lists$ }: Dashboard,
  definition: WidgetDefinition | undefined,
): Observable<readonly List[]> {
  const { getSupportedLists } = definition ?? {}
  return getSupportedLists ? scope.ComputedObservableValue([lists$], lists => getSupportedLists(lists)) : lists$
}

export function followSourceLists(
  scope: Scope,
  { scope: kind, defaultSourceFilter$ }: Dashboard,
  supportedLists$: Observable<readonly List[]>,
  widget$: Observable<WidgetRecord>,
): Observable<readonly List[]> {
  if (kind === 'listView') return supportedLists$
  const { filterListsThatMatchSourceFilter } = scope.service('UserViewSourceSelectionService')
  return scope.DistinctObservableValue(() =>
    filterListsThatMatchSourceFilter({
      lists: supportedLists$.getValue(),
      sourceFilter: sourceFilterOf(widget$.getValue().settings, defaultSourceFilter$.getValue()),
    }),
  )
}
