import './view-tabs.css'
import {
  carryOut,
  component,
  directive,
  endsDoublePress,
  getIconClassNamesForViewType,
  type Observable,
  ObservableValue,
  peek,
  type StateTarget,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { Button, type Dialog, type DialogOptions, dragSet, Icon, iconOf, isFocusFree, Tab, Tabs } from '#client/ui'
import type { SavedView } from '#contract/views'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import type { ViewMove } from '#shared/views/order'
import { isTooNarrowForButtons, splitTabs } from './fitting-tabs'

/** The saved views of a list or of a workspace, and what the user may do with them. */
export interface SavedViews {
  views$: Observable<readonly SavedView[]>
  openUuid$: Observable<string>
  /** Where a view is shown. An entry beside the present one stays open. */
  placeOf(view: SavedView): StateTarget
  /** These three are asked while something is rendered, and followed. */
  canCreate(): boolean
  canReorder(): boolean
  canSetUp(view: SavedView): boolean
  reorder(move: ViewMove): Promise<unknown>
  create(options: DialogOptions): Promise<Pick<SavedView, 'uuid'> | undefined>
  makeSettingsDialog(view: SavedView, options: DialogOptions): Dialog<unknown>
}

/** What only its maker sees comes first. */
const inShownOrder = <View extends SavedView>(views: readonly View[]): readonly View[] => [
  ...views.filter(({ isPublic }) => !isPublic),
  ...views.filter(({ isPublic }) => isPublic),
]

/** The view that was opened from its tab, or made beside the tabs. Its screen brings tabs of its own, which take the focus over. */
let openedFromTab: string | undefined
/** In pixels. The tabs of the next screen have as much room: measured only there, all of them were squeezed in for a moment. */
let lastWidth = Number.POSITIVE_INFINITY

/**
 * Each view has an address, so Back leads to the one before. Those without room wait in a menu; a press on the open one
 * leads to its settings.
 */
export const SavedViewTabs = component<{ saved: SavedViews }>('tavrikSavedViewTabs', ({ saved$ }, scope) => {
  const saved = peek(saved$)
  const { openUuid$ } = saved
  const urls = scope.service('TavrikUrlService')
  const dialogs = scope.service('TavrikUiDialogService')
  const events = scope.service('TavrikGlobalEventService')
  const width$ = ObservableValue(lastWidth)
  const ordered$ = scope.ComputedObservableValue([saved.views$], inShownOrder)
  // On phones all of them are there, and scroll sideways.
  const tabs$ = scope.ComputedObservableValue(() =>
    tavrikIsOnMobilePhone
      ? { shown: ordered$.getValue(), hidden: [] }
      : splitTabs(ordered$.getValue(), width$.getValue(), openUuid$.getValue()),
  )
  const isNarrow$ = scope.DistinctObservableValue([width$], isTooNarrowForButtons)

  const set = dragSet<SavedView>(scope, {
    axis: 'x',
    direction: 'horizontal',
    isWhole: true,
    moves: saved.canReorder,
    onDrop({ item, before }) {
      // Private views come first, whatever their order.
      const beforeAnchorUuid = before && Boolean(before.isPublic) === Boolean(item.isPublic) ? before.uuid : null
      return saved.reorder({ toSortUuid: item.uuid, beforeAnchorUuid })
    },
  })
  const { ref, shown$ } = set.join(scope, { items$: scope.ComputedObservableValue(() => tabs$.getValue().shown) })

  const findView = (uuid: string) => peek(saved.views$).find(view => view.uuid === uuid)
  function open(uuid: string): void {
    const view = findView(uuid)
    openedFromTab = document.activeElement?.matches('.tavrik-view-tabs [role=tab]') ? uuid : undefined
    if (view) void urls.goToState(saved.placeOf(view))
  }
  /** With Ctrl or the middle button, as a link would. */
  function openElsewhere(event: MouseEvent): void {
    const tab = (event.target as Element).closest('[role=tab]')
    if (!tab || !events.didUserIntentToOpenContentInANewTab(event)) return
    const view = peek(shown$)[[...(tab.parentElement?.children ?? [])].indexOf(tab)]
    event.stopPropagation()
    event.preventDefault()
    if (view) urls.openInNewTab(urls.getHref(saved.placeOf(view)))
  }
  let settings: Dialog<unknown> | undefined
  function toggleSettings(event: MouseEvent): void {
    const toggleElement = (event.target as Element).closest('[role=tab][aria-selected=true]')
    const view = findView(peek(openUuid$))
    if (event.defaultPrevented || !toggleElement || !view || !saved.canSetUp(view)) return
    // A double click opens them once.
    if (endsDoublePress(event) || events.didCursorMoveDuringLastClick()) return
    if (settings) return void settings.submit(reasonsToCloseDialog.toggleButtonClicked)
    settings = saved.makeSettingsDialog(view, { mode: 'dropdown', toggleElement })
    const closed = settings.open().finally(() => {
      settings = undefined
    })
    carryOut(closed)
  }
  const attach = directive((element: HTMLElement) => {
    const observer = new ResizeObserver(([size]) => {
      const width = size?.contentRect.width ?? 0
      lastWidth = width || lastWidth
      width$.setValue(width)
    })
    observer.observe(element)
    const stops = [
      scope.listen(element, 'click', openElsewhere, { capture: true }),
      scope.listen(element, 'auxclick', openElsewhere),
      // Before the tab hears of it: another view may be open a moment later.
      scope.listen(element, 'click', toggleSettings, { capture: true }),
    ]
    const leaveSet = ref(element.querySelector<HTMLElement>('[role=tablist]'))
    if (openedFromTab === peek(openUuid$))
      scope.after(0, () => {
        if (isFocusFree()) element.querySelector<HTMLElement>('[role=tab][aria-selected=true]')?.focus()
      })
    openedFromTab = undefined
    if (tavrikIsOnMobilePhone)
      scope.after(0, () =>
        element.querySelector('[role=tab][aria-selected=true]')?.scrollIntoView({ inline: 'center', block: 'nearest' }),
      )
    return () => {
      leaveSet?.()
      observer.disconnect()
      for (const stop of stops) stop()
    }
  })

  function openOthers(event: MouseEvent): void {
    const views = peek(ordered$)
    const { hidden } = peek(tabs$)
    const given = {
      saved,
      views$: ObservableValue(hidden),
      anchorUuid: views[views.indexOf(hidden[0] as SavedView) - 1]?.uuid,
    }
    const toggleElement = event.currentTarget as Element
    carryOut(dialogs.show('SwitchViewDialog', given, { mode: 'dropdown', toggleElement }))
  }
  const create = (event: MouseEvent) => {
    const made = saved.create({ mode: 'dropdown', toggleElement: event.currentTarget as Element })
    carryOut(
      made.then(view => {
        openedFromTab = view?.uuid
      }),
    )
  }

  return () => {
    const { hidden } = tabs$.getValue()
    const isShort = isNarrow$.getValue() && hidden.length > 0
    const others = text('LIST.MORE_VIEWS', { count: hidden.length })
    return (
      <span class="tavrik-view-tabs" ref={attach} data-onboarding-anchor-id="tavrik-navigation-bar:list-views">
        <Tabs value={openUuid$.getValue()} onChange={open} label={text('LIST.VIEWS')}>
          {shown$.getValue().map(view => (
            <Tab
              key={view.uuid}
              of={view.uuid}
              icon={iconOf(getIconClassNamesForViewType(view.type as never))}
              description={view.isPublic === false ? text('VIEWS.PRIVATE') : undefined}
            >
              <span class="ui-truncate">{view.name}</span>
              {view.isPublic === false && <Icon name="lock" />}
            </Tab>
          ))}
        </Tabs>
        {hidden.length > 0 && (
          <Button
            kind="quiet"
            class="tavrik-view-tabs__more"
            label={isShort ? others : undefined}
            aria-haspopup="dialog"
            onPress={openOthers}
          >
            {isShort ? `+${hidden.length}` : others}
            <Icon name="chevron-down" />
          </Button>
        )}
        {/* The dialog of the others offers it, too. */}
        {!isShort && saved.canCreate() && (
          <Button kind="quiet" icon="plus" label={text('LIST.NEW_VIEW')} onPress={create} />
        )}
      </span>
    )
  }
})
