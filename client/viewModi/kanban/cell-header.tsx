/*
 * Draws the head of one cell: its name, its figures and the button that adds an entry. The name
 * opens a dialog for the column, and the figures open a menu that saves in the view what is to be
 * aggregated. Adding goes to the line inside the cell or to a dialog, as `canAddHere$` says. Event
 * handlers peek at values, while the render functions read them with `getValue`, so that the head
 * follows later changes.
 */
import {
  carryOut,
  component,
  getLocale,
  type Observable,
  ObservableValue,
  peek,
  text,
  writeWithName,
} from '#client/core'
import { nameInSentence } from '#client/lists'
import { LateButton } from '#client/navigation'
import { Avatar, Button, Dot, faceOf, holdTypingForNextField, MenuToggle } from '#client/ui'
import type { DecimalFormat } from '#shared/formats/numbers'
import { getFormattedNumberText } from '#shared/text/numbers'
import { aggregationItems } from './aggregation-menu'
import type { Figures } from './board/board'
import type { BoardCell } from './board/board-cell'
import type { Track } from './board/combinations'
import type { Kanban } from './kanban-controller'

interface CellHeaderProps {
  kanban: Kanban
  cell: BoardCell
  /** Else a dialog makes new entries. */
  canAddHere$: Observable<boolean>
}

/** With a filter: what is left of how much. */
export function readFigures(kanban: Kanban, figures: Figures, decimalFormat: DecimalFormat) {
  // Reads with `getValue` throughout, so that whoever calls this while rendering is drawn anew
  // when the filter, the settings or the summed field change.
  const { settings$, sumOf$, context } = kanban
  const isFiltered = context.filterTree$.getValue() !== null
  // With 3 of 12 entries left by the filter this gives "3 / 12", without a filter "12".
  const join = (filtered: string, all: string) => (isFiltered ? `${filtered} / ${all}` : all)
  const element = sumOf$.getValue()
  // The empty text is never shown: without an element there is no sum either.
  const format = (number: number) =>
    element ? getFormattedNumberText({ number, listElement: element, decimalFormat }) : ''
  // A missing filtered sum counts as 0, so that the whole sum still has its counterpart in front.
  // A missing `aggregation` is different: then no sum is shown at all, whereas a sum of 0 is.
  const { aggregation, filteredAggregation = 0 } = figures
  // Only null in `aggregateBy` takes the count away; with undefined it stays.
  return {
    count:
      settings$.getValue().aggregateBy === null
        ? undefined
        : join(figures.filteredTotal.toLocaleString(getLocale()), figures.total.toLocaleString(getLocale())),
    sum: element && aggregation !== undefined ? join(format(filteredAggregation), format(aggregation)) : undefined,
    sumOf: element?.name,
  }
}

/** What a column or a section is called, with the colour of its category or the face of its person. */
export const TrackName = component<{ kanban: Kanban; axis: 'x' | 'y'; track: Track }>(
  'tavrikKanbanTrackName',
  props => {
    // The board and the axis are taken once. The field on that axis and the track are read at each
    // rendering, so a renamed or exchanged one is followed.
    const { names, board } = peek(props.kanban$)
    const element$ = peek(props.axis$) === 'x' ? board.x$ : board.y$
    return () => {
      const element = element$.getValue()
      const track = props.track$.getValue()
      // Without a field, as on the y axis of a board without sections, there are neither dots nor
      // faces, and the name stays empty.
      const objects = element ? names.objectsOf(element, track) : []
      return (
        <>
          {objects.map(({ id, color, person }) =>
            person ? <Avatar key={id} {...faceOf(person)} isDecoration /> : <Dot key={id} color={color} />,
          )}
          <span class="ui-truncate" dir="auto">
            {element && names.nameOf(element, track)}
          </span>
        </>
      )
    }
  },
)

/**
 * Belongs to one cell for as long as it lives: `kanban` and `cell` are peeked at once, and a later
 * change of these props would go unnoticed.
 */
export const CellHeader = component<CellHeaderProps>('tavrikKanbanListHeader', (props, scope) => {
  const kanban = peek(props.kanban$)
  const cell = peek(props.cell$)
  const { column, section } = cell
  const { board, context, names, canArrange$, settings$ } = kanban
  const { list$, listElements$, view } = context
  const dialogs = scope.service('TavrikUiDialogService')
  const creation = scope.service('EntryService')
  const { userSettings$ } = scope.service('AuthenticationService')
  // Serves `aria-expanded` on the title.
  const isOpen$ = ObservableValue(false)

  function openMenu(event: MouseEvent): void {
    // The button itself, even when the click lands on a dot, a face or the name within it.
    const toggleElement = event.currentTarget as Element
    isOpen$.setValue(true)
    // `finally` also covers a dialog that fails; otherwise the title would go on saying that it is
    // open.
    void dialogs
      .show('KanbanListHeaderDialog', { kanban, cell, axis: 'x' }, { mode: 'dropdown', toggleElement })
      .finally(() => isOpen$.setValue(false))
  }
  function add(): void {
    if (peek(props.canAddHere$)) {
      // Comes before the line opens: its field gets the focus a turn later, and what is typed
      // until then would have no field.
      holdTypingForNextField()
      kanban.openAddLine(cell, 'top')
      return
    }
    // The same filter that the line within the cell uses, here worked out at the click.
    const filterTree = board.filterOf(cell)
    carryOut(creation.openCreateEntryDialogForList({ list$, listElements$, filterTree }))
  }

  // A function, so that the items are made from the settings and fields of the moment.
  const figureItems = () =>
    aggregationItems(settings$.getValue(), listElements$.getValue(), aggregateBy => {
      // The view takes the new setting first, so that the save includes it.
      view.extendSettings({ aggregateBy })
      carryOut(view.save())
    })

  // A column for entries without a value has no ids that could be handed to the automations as
  // `headerIdentifiers`.
  const offersAutomations = scope.service('appConfig').get('supportsAutomations') && column.ids.length > 0
  return () => {
    const headerElement = board.x$.getValue()
    const name = names.nameOf(headerElement, column)
    const { count, sum, sumOf } = readFigures(
      kanban,
      board.figuresOf(column, section),
      userSettings$.getValue().decimalFormat,
    )
    // `data-track` joins the axis and the key: a column of the ids 12 and 7 has "x 7-12", as keys
    // are sorted. Where columns can't be arranged the attribute is missing. Automations are
    // offered on a board without sections, where a column has a single head.
    return (
      <header class="ui-board__header" data-track={canArrange$.getValue() ? `x ${column.key}` : undefined}>
        <button
          type="button"
          class="tavrik-kanban-view__header__title"
          aria-haspopup="dialog"
          aria-expanded={isOpen$.getValue()}
          onClick={openMenu}
        >
          <TrackName kanban={kanban} axis="x" track={column} />
        </button>
        <MenuToggle items={figureItems} heading={text('KANBAN_VIEW.VIEW_SETTINGS.CHOOSE_AGGREGATION')}>
          <button
            type="button"
            class="tavrik-kanban-view__figures"
            title={sum && writeWithName(sumOf, sum)}
            aria-label={count || sum ? undefined : text('KANBAN_VIEW.VIEW_SETTINGS.CHOOSE_AGGREGATION')}
          >
            <span class="ui-count">{count}</span> <span class="ui-count ui-push">{sum}</span>
          </button>
        </MenuToggle>
        {offersAutomations && headerElement && !kanban.hasSections && kanban.canEditAutomations$.getValue() && (
          <LateButton
            component="tavrik-kanban-header-automations"
            attributes={{ list: peek(list$), headerElement, headerIdentifiers: column.ids }}
          />
        )}
        {kanban.canAddTo(cell) && (
          <Button
            kind="quiet"
            size="s"
            icon="plus"
            label={text('KANBAN_VIEW.ADD_TO', { entry: nameInSentence(list$.getValue()), name })}
            onPress={add}
          />
        )}
      </header>
    )
  }
})
