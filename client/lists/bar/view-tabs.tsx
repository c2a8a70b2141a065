import './view-tabs.css'
import {
  allIdOf,
  component,
  directive,
  getIconClassNamesForViewType,
  type Observable,
  ObservableValue,
  peek,
  text,
} from '#client/core'
import { Button, iconOf, Tab, Tabs } from '#client/ui'
import type { List } from '#contract/lists'
import type { ListView as StoredView } from '#contract/views'
import type { ListView } from '../open-view'
import { countFittingTabs } from './fitting-tabs'

interface ViewTabsProps {
  list$: Observable<List>
  views$: Observable<readonly StoredView[]>
  view: ListView
}

/**
 * The saved views of the list. Each has an address, so Back leads to the one before. Those without room wait in a menu;
 * a press on the open one leads to its settings.
 */
export const ViewTabs = component<ViewTabsProps>('tavrikViewTabs', ({ list$, views$, view$ }, scope) => {
  const urls = scope.service('TavrikUrlService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { isGuest } = scope.service('AuthenticationService')
  const width$ = ObservableValue(Number.POSITIVE_INFINITY)
  const attach = directive((element: HTMLElement) => {
    const observer = new ResizeObserver(([size]) => width$.setValue(size?.contentRect.width ?? 0))
    observer.observe(element)
    const stop = scope.listen(element, 'click', openSettings)
    return () => {
      observer.disconnect()
      stop()
    }
  })
  const ordered$ = scope.ComputedObservableValue([views$], views => [
    ...views.filter(({ isPublic }) => !isPublic),
    ...views.filter(({ isPublic }) => isPublic),
  ])
  const limit$ = scope.ComputedObservableValue([ordered$, width$], countFittingTabs)

  function open(uuid: string): void {
    const view = peek(views$).find(each => each.uuid === uuid)
    if (view) void urls.goToViewState({ viewShortId: allIdOf(view) })
  }
  const ignoreCancel = (opened: Promise<unknown>) => void Promise.allSettled([opened])
  function openSettings(event: MouseEvent): void {
    const tab = (event.target as Element).closest('[role=tab][aria-selected=true]')
    if (!tab || isGuest()) return
    const given = { view: peek(view$), list: peek(list$) }
    ignoreCancel(dialogs.show('ViewSettingsDialog', given, { mode: 'dropdown', toggleElement: tab }))
  }
  const openOthers = (event: MouseEvent) => {
    const views = peek(ordered$)
    const limit = peek(limit$)
    const given = {
      list$,
      views$: ObservableValue<readonly StoredView[]>(views.slice(limit)),
      anchorUuid: views[limit - 1]?.uuid,
    }
    const toggleElement = event.currentTarget as Element
    ignoreCancel(dialogs.show('SwitchViewDialog', given, { mode: 'dropdown', toggleElement }))
  }
  const create = (event: MouseEvent) => {
    const toggleElement = event.currentTarget as Element
    ignoreCancel(dialogs.show('CreateListViewDialog', { list: peek(list$) }, { mode: 'dropdown', toggleElement }))
  }

  return () => {
    const views = ordered$.getValue()
    const limit = limit$.getValue()
    const { uuid, name } = view$.getValue()
    const isOut = views.slice(limit).some(view => view.uuid === uuid)
    return (
      <span class="tavrik-view-tabs" ref={attach}>
        <Tabs value={uuid} onChange={open} label={text('LIST.VIEWS')}>
          {views.slice(0, limit).map(view => (
            <Tab key={view.uuid} of={view.uuid} icon={iconOf(getIconClassNamesForViewType(view.type))}>
              <span class="ui-truncate">{view.name}</span>
            </Tab>
          ))}
        </Tabs>
        {limit < views.length && (
          <Button kind="quiet" aria-haspopup="dialog" aria-current={isOut || undefined} onPress={openOthers}>
            <span class="ui-truncate">{isOut ? name : text('LIST.MORE_VIEWS', { count: views.length - limit })}</span>
          </Button>
        )}
        {!isGuest() && <Button kind="quiet" icon="plus" label={text('LIST.NEW_VIEW')} onPress={create} />}
      </span>
    )
  }
})
