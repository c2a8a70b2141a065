/** `tavrikOutlineTable`: all pages of the notebook, as a table or as cards. */
import './pages.css'
import {
  component,
  directive,
  isSomeKindOfInput,
  ObservableValue,
  observeSize,
  peek,
  TavPortal,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import type { ListViewContext } from '#client/lists'
import { navigationBarRegions } from '#client/navigation'
import { Button, Checkbox, classes, Empty, Icon, NothingFound, rowsOf } from '#client/ui'
import type { PageActions } from '../page-actions'
import { countCardsPerRow } from './columns'
import { type PageLine, PageLines } from './page-lines'
import { makePagesController, type PagesController } from './pages-controller'
import { PagesTools, ShareButton } from './pages-tools'

interface PagesProps {
  context: ListViewContext
  actions: PageActions
}

export const PagesScreen = component<PagesProps>('tavrikOutlineTable', ({ context$, actions$ }, scope) => {
  const actions = peek(actions$)
  const pages = makePagesController(scope, peek(context$))
  const { rows$, query$, mode$, canEdit$, hasPages$ } = pages
  const width$ = ObservableValue(0)
  const measures = directive(observeSize({ width$ }))
  const isNarrow$ = scope.DistinctObservableValue(
    () => tavrikIsOnMobilePhone || (width$.getValue() > 0 && width$.getValue() < 640),
  )
  const isCards$ = scope.ComputedObservableValue(() => !tavrikIsOnMobilePhone && mode$.getValue() === 'pages')
  const perLine$ = scope.DistinctObservableValue(() => (isCards$.getValue() ? countCardsPerRow(width$.getValue()) : 1))
  // Of the list it would mean the whole notebook, whatever is searched here.
  const events = scope.service('TavrikGlobalEventService')
  const isForAll = (event: Event) =>
    event instanceof KeyboardEvent &&
    (event.ctrlKey || event.metaKey) &&
    event.key.toLowerCase() === 'a' &&
    !(event.target instanceof Element && isSomeKindOfInput(event.target))
  scope.own(events.requestExclusiveKeyListenerAccess('notebook-pages', isForAll))
  scope.listen<KeyboardEvent>(document, 'keydown', event => {
    if (!isForAll(event) || !events.hasKeyListenerAccess('notebook-pages', event)) return
    event.preventDefault()
    pages.selection.select(peek(rows$).map(({ key }) => key))
  })

  const lines$ = scope.ComputedObservableValue([rows$, perLine$], (rows, perLine) => {
    const lines = Array.from({ length: Math.ceil(rows.length / perLine) }, (_, index): PageLine => {
      const own = rows.slice(index * perLine, (index + 1) * perLine)
      return { key: own[0]?.key ?? '', rows: own }
    })
    return rowsOf<PageLine, 'key'>(lines, 'key')
  })

  const drawNothing = () =>
    hasPages$.getValue() ? (
      <NothingFound
        text={text('NOTEBOOK.NOTHING_FOUND', { query: query$.getValue().trim() })}
        onClear={pages.clearFilter}
      />
    ) : (
      <Empty icon="notebook" title={text('NOTEBOOK.EMPTY.TITLE')} text={text('NOTEBOOK.EMPTY.TEXT')}>
        {canEdit$.getValue() && (
          <Button kind="primary" icon="plus" onPress={() => actions.createPage()}>
            {text('NOTEBOOK.NEW_PAGE')}
          </Button>
        )}
      </Empty>
    )
  return () => {
    const isCards = isCards$.getValue()
    return (
      <div class="tavrik-notebook-pages" ref={measures}>
        {hasPages$.getValue() && (
          <TavPortal to={navigationBarRegions.viewSpecific}>
            {() => <PagesTools {...{ pages, actions, isNarrow$ }} />}
          </TavPortal>
        )}
        <TavPortal to={navigationBarRegions.resourceSpecific}>{() => <ShareButton />}</TavPortal>
        {rows$.getValue().length === 0 ? (
          drawNothing()
        ) : (
          <>
            {!isCards && !tavrikIsOnMobilePhone && <Head pages={pages} />}
            <PageLines key={isCards ? 'cards' : 'table'} {...{ pages, actions, lines$, isCards }} />
          </>
        )}
      </div>
    )
  }
})

const Head = component<{ pages: PagesController }>('tavrikNotebookPagesHead', ({ pages$ }) => {
  const pages = peek(pages$)
  const { columns$, order$, selection, rows$ } = pages
  return () => {
    const { key, direction } = order$.getValue()
    const rows = rows$.getValue()
    const selected = rows.filter(row => selection.isSelected(row.key)).length
    return (
      <div class="tavrik-notebook-pages__head tavrik-notebook-pages__columns">
        <Checkbox
          label={text('NOTEBOOK.SELECT_ALL')}
          value={selected === rows.length}
          isMixed={selected > 0 && selected < rows.length}
          onChange={pages.toggleAll}
        />
        {columns$
          .getValue()
          .filter(({ key: each, shownAs }) => each === 'title' || shownAs)
          .map(column => (
            <button
              key={column.key}
              type="button"
              class={classes(
                'tavrik-notebook-pages__column',
                column.shownAs && `tavrik-notebook-pages__value--${column.shownAs}`,
              )}
              aria-pressed={column.key === key}
              onClick={() => pages.orderBy(column)}
            >
              <span class="ui-truncate">{text(column.title)}</span>
              {column.key === key && <Icon name={direction === 'asc' ? 'arrow-up' : 'arrow-down'} />}
            </button>
          ))}
      </div>
    )
  }
})
