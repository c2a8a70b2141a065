/** A list as a wiki: its entries are pages, with a navigation beside them and a page to start from. */
import './wiki.css'
import {
  component,
  directive,
  type Observable,
  ObservableValue,
  observeSize,
  peek,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import type { ListViewProps } from '#client/lists'
import { Button, Empty, Loaded, SkeletonRows } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { makeWikiController, type WikiController } from './wiki-controller'
import { WikiLandingPage } from './wiki-landing-page'
import { WikiNavigation } from './wiki-navigation'
import { WikiPage } from './wiki-page'

export const WikiView = component<ListViewProps>('tavrikWikiView', ({ context$ }, scope) => {
  const wiki = makeWikiController(scope, peek(context$))
  return () => <Loaded of={wiki.all.loading}>{() => <Wiki wiki={wiki} />}</Loaded>
})

/** In pixels. Below it the pages open in a dialog. */
const roomForBoth = 720

const Wiki = component<{ wiki: WikiController }>('tavrikWiki', ({ wiki$ }, scope) => {
  const wiki = peek(wiki$)
  const { currentId$, current$, all } = wiki
  const width$ = ObservableValue(tavrikIsOnMobilePhone ? 0 : roomForBoth)
  const measures = directive(observeSize({ outerWidth$: width$ }))
  const isNarrow$ = scope.DistinctObservableValue(() => width$.getValue() < roomForBoth)
  /** The last one stays in sight until the next one is found. */
  const page$ = ObservableValue<ListEntry | undefined>(peek(current$) ?? undefined)
  scope.own(current$.stream(current => current && page$.setValue(current)))

  const openNavigation = () => void scope.service('TavrikUiDialogService').show('TavrikWikiNavigationDialog', { wiki })
  const lead = () =>
    isNarrow$.getValue() && (
      <Button kind="quiet" icon="list-tree" onPress={openNavigation}>
        {text('WIKI_VIEW.NAVIGATION')}
      </Button>
    )
  /** Without room for both, what can be read stands below the words to begin with. */
  const drawStart = () =>
    isNarrow$.getValue() ? (
      <div class="tavrik-wiki__start">
        <WikiLandingPage wiki={wiki} />
        <WikiNavigation wiki={wiki} isOnStart />
      </div>
    ) : (
      <WikiLandingPage wiki={wiki} />
    )
  const drawPage = () => {
    if (currentId$.getValue() === null) return drawStart()
    const current = current$.getValue()
    if (current)
      return <WikiPage key={current.uuid} wiki={wiki} entry$={page$ as Observable<ListEntry>} lead={lead()} />
    if (all.isLoadingMore$.getValue())
      return (
        <div class="tavrik-wiki__reader">
          <SkeletonRows />
        </div>
      )
    return (
      <Empty icon="ghost" title={text('WIKI_VIEW.GONE.TITLE')} text={text('WIKI_VIEW.GONE.TEXT')}>
        <Button onPress={wiki.goToHome}>{text('WIKI_VIEW.START')}</Button>
      </Empty>
    )
  }
  return () => (
    <div class="ui-split tavrik-wiki-view" ref={measures}>
      {!isNarrow$.getValue() && (
        <div class="ui-panel">
          <WikiNavigation wiki={wiki} />
        </div>
      )}
      {drawPage()}
    </div>
  )
})
