import { allIdOf, component, getIconClassNamesForViewType, type Observable, peek, text } from '#client/core'
import { iconOf, Tab, Tabs } from '#client/ui'
import type { ListView as StoredView } from '#contract/views'
import type { ListView } from '../open-view'

interface ViewTabsProps {
  views$: Observable<readonly StoredView[]>
  view: ListView
}

/** The saved views of the list. Each has an address, so Back leads to the one before. */
export const ViewTabs = component<ViewTabsProps>('tavrikViewTabs', ({ views$, view$ }, scope) => {
  const urls = scope.service('TavrikUrlService')
  function open(uuid: string): void {
    const view = peek(views$).find(each => each.uuid === uuid)
    if (view) void urls.goToViewState({ viewShortId: allIdOf(view) })
  }
  return () => (
    <Tabs value={view$.getValue().uuid} onChange={open} label={text('LIST.VIEWS')}>
      {views$.getValue().map(({ uuid, name, type }) => (
        <Tab key={uuid} of={uuid} icon={iconOf(getIconClassNamesForViewType(type))}>
          {name}
        </Tab>
      ))}
    </Tabs>
  )
})
