/** For views that stay whole while a filter is on, such as a tree: it marks what it finds, and hides nothing. */
import { type Observable, ObservableValue, type Scope } from '#client/core'
import { type ListViewContext, openListEntries } from '#client/lists'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { compileFilter } from '#shared/filters/filter-entries'

export function openMarkedEntries(
  scope: Scope,
  context: ListViewContext,
  ownOrder$?: Parameters<typeof openListEntries>[2],
) {
  const { listElements$, filterTree$, commands } = context
  const { currentUser$ } = scope.service('AuthenticationService')
  const unfiltered = { filterTree$: ObservableValue(null), commands: { ...commands, setCounts: () => {} } }
  const all = openListEntries(scope, { ...context, ...unfiltered }, ownOrder$)
  const isMatch$ = scope.ComputedObservableValue(
    [filterTree$, listElements$, currentUser$],
    (filter, elements, currentUser) =>
      compileFilter(filter, {
        listElementsByUuid: Object.fromEntries(elements.map(element => [element.uuid, element])),
        currentUser,
      }),
  )
  const matching$ = scope.ComputedObservableValue([all.entries$, isMatch$, filterTree$], (entries, isMatch, filter) =>
    filter ? entries.filter(isMatch) : entries,
  )
  scope.createEffect(() => {
    const total = all.entries$.getValue().length
    commands.setCounts({ total, filteredTotal: matching$.getValue().length })
  })
  return { all: { ...all, matching$ }, isMatch$ }
}

/** Makes the tree: the field that the view names, else the first. The list screen offers to create it before. */
export const followSubentriesElement = (scope: Scope, { listElements$, view }: ListViewContext) =>
  scope.ComputedObservableValue(
    [listElements$, view.settings$ as Observable<{ subentriesElementShortId?: string }>],
    (elements, { subentriesElementShortId }) => {
      const all = elements.filter(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id)
      return (all.find(({ shortId }) => shortId && shortId === subentriesElementShortId) ?? all[0]) as ListElement
    },
    { distinctUntilChanged: true },
  )
