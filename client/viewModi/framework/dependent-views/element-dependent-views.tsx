import './element-dependent-views.css'
import { component, getIconClassNamesForViewType, type Observable, stateLink, text } from '#client/core'
import { iconOf, ListRow, ListSection } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import type { ListViewType } from '#shared/views/view-types'
import { dependsOnField } from './depends-on-field'

interface ElementDependentViewsProps {
  list$: Observable<List>
  element$: Observable<ListElement>
  /** Views for which it answers true are left out, such as the one that is open. */
  excludeIf?: (view: ListView) => boolean
}

/** Where a field is used: the saved views that are built on it, each a link. Nothing when there are none. */
export const ElementDependentViews = component<ElementDependentViewsProps>(
  'tavrikElementDependentViews',
  ({ list$, element$, excludeIf }, scope) => {
    const store = scope.service('TavrikStore')
    const urls = scope.service('TavrikUrlService')
    const appConfig = scope.service('appConfig')
    const views$ = scope.AsyncComputedObservableValue(
      [element$],
      async element => {
        const views = await store.listViews({ listId: element.listId }).load()
        return views.filter(view => excludeIf(view) !== true && dependsOnField(view, element))
      },
      [] as readonly ListView[],
    )
    const renderView = (view: ListView) => {
      const isSupported = appConfig.get('isListViewTypeSupported')(view.type as ListViewType)
      const target = urls.getViewState({ listShortId: list$.getValue().shortId, viewShortId: view.shortId })
      return (
        <ListRow
          key={view.uuid}
          icon={iconOf(getIconClassNamesForViewType(view.type))}
          title={view.name}
          {...(isSupported ? stateLink(scope, target) : { 'aria-disabled': true })}
        />
      )
    }
    return () => {
      const views = views$.getValue()
      if (!views.length) return null
      return (
        <div class="tavrik-element-dependent-views">
          <ListSection header={text('VIEWS')}>{views.map(renderView)}</ListSection>
        </div>
      )
    }
  },
)
