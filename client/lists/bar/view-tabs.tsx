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
import { Button, dragSet, Icon, iconOf, Tab, Tabs } from '#client/ui'
import type { List } from '#contract/lists'
import type { ListView as StoredView } from '#contract/views'
import type { ListView } from '../open-view'
import { splitTabs } from './fitting-tabs'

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
  const store = scope.service('TavrikStore')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const listId = peek(list$).id as number
  /** The entry beside the list stays open. */
  const placeOf = (view: StoredView) => {
    const place = { viewShortId: allIdOf(view) }
    return peek(urls.state$).name === 'list.entry' ? urls.getEntryState(place) : urls.getViewState(place)
  }
  const events = scope.service('TavrikGlobalEventService')
  /** With Ctrl or the middle button, as a link would. */
  function openElsewhere(event: MouseEvent): void {
    const tab = (event.target as Element).closest('[role=tab]')
    if (!tab || !events.didUserIntentToOpenContentInANewTab(event)) return
    const view = peek(shown$)[[...(tab.parentElement?.children ?? [])].indexOf(tab)]
    event.stopPropagation()
    event.preventDefault()
    if (view) urls.openInNewTab(urls.getHref(placeOf(view)))
  }
  const attach = directive((element: HTMLElement) => {
    const observer = new ResizeObserver(([size]) => width$.setValue(size?.contentRect.width ?? 0))
    observer.observe(element)
    const stops = [
      scope.listen(element, 'click', openElsewhere, { capture: true }),
      scope.listen(element, 'auxclick', openElsewhere),
      scope.listen(element, 'click', openSettings),
    ]
    const tabs = element.querySelector<HTMLElement>('[role=tablist]')
    const leaveSet = ref(tabs)
    return () => {
      leaveSet?.()
      observer.disconnect()
      for (const stop of stops) stop()
    }
  })
  const ordered$ = scope.ComputedObservableValue([views$], views => [
    ...views.filter(({ isPublic }) => !isPublic),
    ...views.filter(({ isPublic }) => isPublic),
  ])
  const tabs$ = scope.ComputedObservableValue(() =>
    splitTabs(ordered$.getValue(), width$.getValue(), view$.getValue().uuid),
  )

  const set = dragSet<StoredView>(scope, {
    axis: 'x',
    direction: 'horizontal',
    isWhole: true,
    moves: () => !isGuest() && hasPermissionsInResource({ listId, permissions: ['reorderListViews'] }),
    onDrop({ item, before }) {
      // Private views come first, whatever their order.
      const beforeAnchorUuid = before?.isPublic === item.isPublic ? before.uuid : null
      return store.dispatch(store.listViews({ listId }).reorder({ toSortUuid: item.uuid, beforeAnchorUuid }))
    },
  })
  const { ref, shown$ } = set.join(scope, { items$: scope.ComputedObservableValue(() => tabs$.getValue().shown) })

  function open(uuid: string): void {
    const view = peek(views$).find(each => each.uuid === uuid)
    if (view) void urls.goToState(placeOf(view))
  }
  const ignoreCancel = (opened: Promise<unknown>) => void Promise.allSettled([opened])
  function openSettings(event: MouseEvent): void {
    const tab = (event.target as Element).closest('[role=tab][aria-selected=true]')
    if (!tab || isGuest() || events.didCursorMoveDuringLastClick()) return
    const given = { view: peek(view$), list: peek(list$) }
    ignoreCancel(dialogs.show('ViewSettingsDialog', given, { mode: 'dropdown', toggleElement: tab }))
  }
  const openOthers = (event: MouseEvent) => {
    const views = peek(ordered$)
    const { hidden } = peek(tabs$)
    const given = {
      list$,
      views$: ObservableValue(hidden),
      anchorUuid: views[views.indexOf(hidden[0] as StoredView) - 1]?.uuid,
    }
    const toggleElement = event.currentTarget as Element
    ignoreCancel(dialogs.show('SwitchViewDialog', given, { mode: 'dropdown', toggleElement }))
  }
  const create = (event: MouseEvent) => {
    const toggleElement = event.currentTarget as Element
    ignoreCancel(dialogs.show('CreateListViewDialog', { list: peek(list$) }, { mode: 'dropdown', toggleElement }))
  }

  return () => {
    const { hidden } = tabs$.getValue()
    return (
      <span class="tavrik-view-tabs" ref={attach} data-onboarding-anchor-id="tavrik-navigation-bar:list-views">
        <Tabs value={view$.getValue().uuid} onChange={open} label={text('LIST.VIEWS')}>
          {shown$.getValue().map(view => (
            <Tab key={view.uuid} of={view.uuid} icon={iconOf(getIconClassNamesForViewType(view.type))}>
              <span class="ui-truncate">{view.name}</span>
            </Tab>
          ))}
        </Tabs>
        {hidden.length > 0 && (
          <Button kind="quiet" class="tavrik-view-tabs__more" aria-haspopup="dialog" onPress={openOthers}>
            {text('LIST.MORE_VIEWS', { count: hidden.length })}
            <Icon name="chevron-down" />
          </Button>
        )}
        {!isGuest() && hasPermissionsInResource({ listId, permissions: ['createListViews'] }) && (
          <Button kind="quiet" icon="plus" label={text('LIST.NEW_VIEW')} onPress={create} />
        )}
      </span>
    )
  }
})
