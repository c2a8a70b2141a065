/** The pages themselves: lines of a table, or cards with how they begin. Only those in sight are in the page. */
import { untracked } from '@preact/signals-core'
import { component, type Observable, peek, type Scope, stateLink, tavrikIsOnMobilePhone, text } from '#client/core'
import {
  Button,
  Checkbox,
  Count,
  classes,
  dragSet,
  Icon,
  MenuToggle,
  makeVirtualScroller,
  type RowSource,
  rowDrags,
  Sortable,
  VirtualScroller,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { numberOf } from '#shared/notebook/outline'
import type { PageActions } from '../page-actions'
import type { PageColumn, PageRow } from './columns'
import type { PagesController } from './pages-controller'

/** One page in the table, or as many cards as have room beside each other. */
export interface PageLine {
  key: string
  rows: readonly PageRow[]
}

interface LinesProps {
  pages: PagesController
  actions: PageActions
  lines$: Observable<RowSource<PageLine>>
  isCards: boolean
}

const heightOf = (isCards: boolean) => (tavrikIsOnMobilePhone ? 56 : isCards ? 220 : 64)

export const PageLines = component<LinesProps>(
  'tavrikNotebookPageLines',
  ({ pages$, actions$, lines$, isCards$ }, scope) => {
    const pages = peek(pages$)
    const actions = peek(actions$)
    const isCards = peek(isCards$)
    const scroller = makeVirtualScroller<PageLine>(scope, {
      rows$: lines$,
      rowHeight: heightOf(isCards),
      preRenderRows: 1,
    })
    const drags = rowDrags<PageLine>({
      canDrag: () => !isCards && pages.canDrag(),
      onDrop: ({ row, above, isAtOldPlace }) => (isAtOldPlace ? undefined : pages.movePage(row.key, above?.key)),
    })
    const cards = dragSet<PageRow, number>(scope, {
      keyOf: ({ key }) => key,
      isWhole: true,
      moves: pages.canDrag,
      onDrop({ item, before, to }) {
        const lastAbove = peek(lines$)
          .at(to - 1)
          ?.rows.findLast(({ key }) => key !== item.key)
        return pages.movePage(item.key, (before ?? lastAbove)?.key)
      },
    })
    const drawCards = (line: PageLine) => (
      <Sortable set={cards} of={peek(lines$).placeOf(line.key)} class="tavrik-notebook-pages__cards" items={line.rows}>
        {row => <PageCard key={row.key} pages={pages} actions={actions} row={row} />}
      </Sortable>
    )
    return () => (
      <VirtualScroller
        scroller={scroller}
        class="tavrik-notebook-pages__lines"
        label={text('NOTEBOOK.PAGES')}
        directives={[drags.join(scope, scroller, undefined) as never]}
      >
        {(line$, placed) => {
          const line = line$.getValue()
          const [row] = line.rows
          return (
            <div ref={placed} class="ui-virtual-rows__row ui-virtual-rows__row--measured">
              {isCards ? drawCards(line) : row && <TableRow pages={pages} actions={actions} row={row} />}
            </div>
          )
        }}
      </VirtualScroller>
    )
  },
)

interface PageProps {
  pages: PagesController
  actions: PageActions
  row: PageRow
}

/** Without the marks that stand in its text. */
function titleOf(scope: Scope, entry: ListEntry): string {
  const { plainTextOf, elements$, keys$ } = scope.service('QuillbrookEntriesService')
  const title = untracked(() => plainTextOf(entry)) || text('UNTITLED_PAGE')
  return `${numberOf(entry, { elements: elements$.getValue(), keys: keys$.getValue() })} ${title}`.trim()
}

/** With Shift it opens beside the open page, with Alt it is selected. */
const usePage = (scope: Parameters<typeof stateLink>[0], selection: PagesController['selection'], entry: ListEntry) => {
  const urls = scope.service('TavrikUrlService')
  const link = stateLink(
    scope,
    urls.getEntryState({ entryAllId: entry.shortId ?? entry.uuid, entryName: entry.displayString ?? undefined }),
  )
  return {
    href: link.href,
    onClick(event: MouseEvent): void {
      if (!event.shiftKey && !event.altKey) {
        link.onClick(event)
        return
      }
      event.preventDefault()
      if (event.shiftKey) scope.service('QuillbrookDockedSidebarService').addEntryToSidebar(entry.uuid)
      else selection.toggle(entry.uuid)
    },
  }
}

const TableRow = component<PageProps>('tavrikNotebookPageRow', ({ pages$, actions$, row$ }, scope) => {
  const pages = peek(pages$)
  const actions = peek(actions$)
  const formats = scope.service('FormatService')
  const { notificationCountPerEntryIncludingDescendents$: news$ } = scope.service('QuillbrookEntriesService')
  const drawValue = ({ key, shownAs }: PageColumn) => {
    const value = row$.getValue().values[key]
    const words = shownAs === 'date' ? formats.dateLocaleHumanized(value as string, false) : value || ''
    return (
      <span key={key} class={`tavrik-notebook-pages__value tavrik-notebook-pages__value--${shownAs}`}>
        {words}
      </span>
    )
  }
  return () => {
    const row = row$.getValue()
    const { listEntry: entry } = row
    const isSelected = pages.selection.isSelected(entry.uuid)
    const title = titleOf(scope, entry)
    const preview = untracked(() => pages.previewOf(row))
    const news = news$.getValue().get(entry.uuid) ?? 0
    return (
      <div
        class={classes(
          'tavrik-notebook-pages__row tavrik-notebook-pages__columns',
          isSelected && 'tavrik-notebook-pages__row--selected',
        )}
      >
        {!tavrikIsOnMobilePhone && (
          <Checkbox
            label={text('NOTEBOOK.SELECT', { title })}
            value={isSelected}
            onChange={() => pages.selection.toggle(entry.uuid)}
          />
        )}
        <a class="tavrik-notebook-pages__page" draggable={false} {...usePage(scope, pages.selection, entry)}>
          <span class="tavrik-notebook-pages__title" dir="auto">
            <span class="ui-truncate">{title}</span>
            {news > 0 && <Count isNew value={news} />}
          </span>
          <span class="tavrik-notebook-pages__preview ui-truncate" dir="auto">
            {preview || text('NOTEBOOK.NOTHING_WRITTEN')}
          </span>
        </a>
        {!tavrikIsOnMobilePhone &&
          pages.columns$
            .getValue()
            .filter(({ shownAs }) => shownAs)
            .map(drawValue)}
        <MenuToggle items={() => actions.menuOf(entry)}>
          <Button
            kind="quiet"
            size="s"
            icon="dots"
            class="tavrik-notebook-pages__menu"
            label={text('PLACES.MORE', { name: title })}
          />
        </MenuToggle>
      </div>
    )
  }
})

const PageCard = component<PageProps>('tavrikNotebookPageCard', ({ pages$, actions$, row$ }, scope) => {
  const pages = peek(pages$)
  const actions = peek(actions$)
  const formats = scope.service('FormatService')
  return () => {
    const row = row$.getValue()
    const { listEntry: entry, values } = row
    const title = titleOf(scope, entry)
    return (
      <article
        class={classes(
          'tavrik-notebook-pages__card ui-card',
          pages.selection.isSelected(entry.uuid) && 'tavrik-notebook-pages__card--selected',
        )}
      >
        <a draggable={false} {...usePage(scope, pages.selection, entry)}>
          <strong dir="auto">{title}</strong>
          <span dir="auto">{untracked(() => pages.previewOf(row)) || text('NOTEBOOK.NOTHING_WRITTEN')}</span>
        </a>
        <footer>
          {formats.dateLocaleHumanized(values.updated as string, false)}
          {Number(values.tasks) > 0 && (
            <span>
              <Icon name="circle-check" /> {values.tasks}
            </span>
          )}
          <MenuToggle items={() => actions.menuOf(entry)}>
            <Button kind="quiet" size="s" icon="dots" label={text('PLACES.MORE', { name: title })} />
          </MenuToggle>
        </footer>
      </article>
    )
  }
})
