/** One page or block: its outline, and beside it what refers to it. */
import { lowerFirst } from 'es-toolkit'
import {
  component,
  directive,
  type Observable,
  ObservableValue,
  observeSize,
  peek,
  TavPortal,
  tavrikIsOnMobile,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import type { ListViewContext } from '#client/lists'
import { navigationBarRegions } from '#client/navigation'
import { DynamicComponent } from '#client/shell'
import { Button, Icon, MenuToggle, ScrollPane, TavrikShortcutLogic } from '#client/ui'
import { isPage, pageUuidOf } from '#shared/notebook/outline'
import type { PageActions } from '../page-actions'
import { OutlineBreadcrumb } from './breadcrumb'
import { MentionsPanel } from './mentions-panel'

interface PageScreenProps {
  context: ListViewContext
  actions: PageActions
  rootEntryUuid$: Observable<string>
}

/** In pixels: from here on both stand beside each other. */
const roomForBoth = 860

export const PageScreen = component<PageScreenProps>('tavrikNotebookPage', ({ rootEntryUuid$, actions$ }, scope) => {
  const actions = peek(actions$)
  const urls = scope.service('TavrikUrlService')
  const formats = scope.service('FormatService')
  const entries = scope.service('QuillbrookEntriesService')
  const { selectedWorkspace$ } = scope.service('QuillbrookCurrentNotebookService')
  const width$ = ObservableValue(roomForBoth)
  const measures = directive(observeSize({ width$ }))
  const hasRoom$ = scope.DistinctObservableValue(() => width$.getValue() >= roomForBoth && !tavrikIsOnMobilePhone)

  const byUuid$ = entries.connectedListEntriesByUuid$
  const entry$ = scope.DistinctObservableValue(() => byUuid$.getValue().get(rootEntryUuid$.getValue()))
  /** Of a block that of its page. */
  const page$ = scope.DistinctObservableValue(() => {
    const entry = entry$.getValue()
    return entry && byUuid$.getValue().get(pageUuidOf(entry, entries.keys$.getValue()))
  })
  const nextAndPreviousEntry$ = scope.ComputedObservableValue(() => {
    const pages = entries.pages$.getValue()
    const place = pages.findIndex(({ uuid }) => uuid === page$.getValue()?.uuid)
    return { previous: pages[place - 1], next: place < 0 ? undefined : pages[place + 1] }
  })
  const openNeighbour = (way: 'previous' | 'next') => () => {
    const entry = peek(nextAndPreviousEntry$)[way]
    if (entry) void actions.open(entry)
  }

  // A page has the keys of an open entry: to its neighbours, and onto paper.
  if (!tavrikIsOnMobile)
    TavrikShortcutLogic(scope, {
      accessId: 'notebook-page',
      getScopeName: () => 'detailsViewPopupOrModalScope',
      onShortcut(action, event) {
        event.preventDefault()
        const page = peek(page$)
        if (action.type === 'SWITCH_ITEM') openNeighbour(action.direction > 0 ? 'next' : 'previous')()
        if (action.type === 'PRINT_ENTRY' && page) actions.exportPage(page)
      },
    }).requestExclusiveKeyAccess()

  // ---- The bar
  const toPages = (event: MouseEvent) => {
    event.preventDefault()
    void urls.goToViewState()
  }
  const drawPath = () => {
    const href = urls.getHref(urls.getViewState())
    const name = selectedWorkspace$.getValue()?.name ?? text('NOTEBOOK.ALL_PAGES')
    if (tavrikIsOnMobilePhone)
      return (
        <a href={href} class="tavrik-navigation-bar__back ui-button ui-button--quiet" onClick={toPages}>
          <Icon name="chevron-left" size="l" />
          <span class="ui-truncate" dir="auto">
            {name}
          </span>
        </a>
      )
    return (
      <>
        <a href={href} dir="auto" onClick={toPages}>
          {name}
        </a>
        <span aria-hidden="true">/</span>
      </>
    )
  }
  const drawTitle = () => {
    const entry = entry$.getValue()
    return (
      <h1 class="ui-bar__title ui-truncate" dir="auto">
        {(entry && entries.plainTextOf(entry)) || text('UNTITLED_PAGE')}
      </h1>
    )
  }
  const drawSteps = () => {
    const { previous, next } = nextAndPreviousEntry$.getValue()
    return (
      <>
        <Button
          kind="quiet"
          icon="chevron-up"
          label={text('NOTEBOOK.PREVIOUS_PAGE')}
          repeats
          disabled={!previous}
          onPress={openNeighbour('previous')}
        />
        <Button
          kind="quiet"
          icon="chevron-down"
          label={text('NOTEBOOK.NEXT_PAGE')}
          repeats
          disabled={!next}
          onPress={openNeighbour('next')}
        />
      </>
    )
  }
  const drawMenu = () => {
    const page = page$.getValue()
    return (
      page && (
        <MenuToggle items={() => actions.menuOf(page)}>
          <Button kind="quiet" icon="dots" label={text('NAVIGATION.MORE')} />
        </MenuToggle>
      )
    )
  }

  /** Above a block its path, below a title who began the page, its day, and when its content was last confirmed. */
  const drawInfo = () => {
    const entry = entry$.getValue()
    const keys = entries.keys$.getValue()
    if (!entry) return null
    if (!isPage(entry, keys))
      return <OutlineBreadcrumb rootEntryUuid$={rootEntryUuid$} openListEntry={above => void actions.open(above)} />
    const { created_at, created_by_displayname: name } = entry
    const day = entry[keys.diaryDate]
    const verified = entry[keys.contentVerifiedAt]
    const parts = [
      created_at &&
        text('PAGE_CREATED_AT_AND_BY', {
          relative_date: lowerFirst(formats.dateLocaleDurationHumanized(created_at, false)),
          name: name ?? '',
        }),
      day && text('NOTEBOOK.DIARY_OF', { date: formats.formatDate(day) }),
      verified && text('NOTEBOOK.CONFIRMED_AT', { date: lowerFirst(formats.dateLocaleHumanized(verified, false)) }),
    ]
    return <p class="tavrik-notebook-page__info">{parts.filter(Boolean).join(' · ')}</p>
  }
  const mentions = <MentionsPanel rootEntryUuid$={rootEntryUuid$} />
  return () => (
    <div class="tavrik-notebook-page ui-split" ref={measures}>
      <TavPortal to={navigationBarRegions.path}>{drawPath}</TavPortal>
      <TavPortal to={navigationBarRegions.title}>{drawTitle}</TavPortal>
      {!tavrikIsOnMobilePhone && <TavPortal to={navigationBarRegions.resourceSpecific}>{drawSteps}</TavPortal>}
      <TavPortal to={navigationBarRegions.menu}>{drawMenu}</TavPortal>
      <DynamicComponent
        component="tavrik-outline"
        attributes={{
          rootEntryUuid$,
          belowTitle: drawInfo(),
          belowBlocks: hasRoom$.getValue() ? null : <div class="tavrik-notebook-page__below">{mentions}</div>,
        }}
      />
      {hasRoom$.getValue() && (
        <aside class="tavrik-notebook-page__beside">
          <ScrollPane axis="y" class="ui-scroll">
            {mentions}
          </ScrollPane>
        </aside>
      )}
    </div>
  )
})
