import './board-layout.css'
import { sum } from 'es-toolkit'
import type { ComponentChildren, VNode } from 'preact'
import {
  component,
  directive,
  type Observable,
  peek,
  type Scope,
  type Stop,
  TavRepeat,
  tavrikIsOnMobilePhone,
} from '#client/core'
import { classes, dragAndDropScroll, dragScrollable, nativeScrolling, scrollSnapping } from '#client/ui'
import type { BoardCellPlace, BoardLayoutModel, LayoutTrack } from './make-board-layout'

interface BoardLayoutProps<Column extends LayoutTrack, Section extends LayoutTrack> {
  layout: BoardLayoutModel<Column, Section>
  label?: string
  /** Stands above the cells of a section, and stays in sight while they are scrolled sideways. */
  renderSection?: (section: Section) => ComponentChildren
  renderCell: (column: Column, section: Section) => ComponentChildren
  /** Behind the last column. */
  renderEnd?: () => ComponentChildren
  /** Below the last section. */
  renderBelow?: () => ComponentChildren
  /** What has a use of its own for a press that moves. All else moves the board. */
  ignoresPress?: () => readonly string[]
  /** Done to the element that scrolls. */
  directives?: readonly ((element: HTMLElement) => Stop | undefined)[]
}

/** So many columns have a dot of their own on a phone. */
const maxDots = 10
/** In milliseconds: a card glides to its place after it was let go. */
const settlingTime = 1000

/** The cell that has the focus, and the one in which the pointer was pressed, stay rendered. */
const keepsUsedCells = (scope: Scope, keep: (keys: readonly string[]) => void) => (element: HTMLElement) => {
  let [focused, pressed] = [undefined, undefined] as (string | undefined)[]
  const keyAround = (target: Element | null) => {
    const cell = target?.closest<HTMLElement>('[data-cell]')
    return cell && element.contains(cell) ? cell.dataset.cell : undefined
  }
  const tell = () => keep([...new Set([focused, pressed].flatMap(key => key ?? []))])
  const follow = () => {
    focused = keyAround(document.activeElement)
    tell()
  }
  const life = scope.child('cells in use')
  let release = () => {}
  life.listen(element, 'focusin', follow)
  // Whatever gets the focus next has it only after this event.
  life.listen(element, 'focusout', () => life.after(0, follow))
  life.listen<PointerEvent>(element, 'pointerdown', ({ target }) => {
    release()
    pressed = keyAround(target as Element)
    tell()
  })
  const end = () => {
    release()
    release = life.after(settlingTime, () => {
      pressed = undefined
      tell()
    })
  }
  for (const type of ['mouseup', 'touchend', 'touchcancel']) life.listen(window, type, end, { capture: true })
  return () => life.end()
}

/** The ground of a board: its cells in columns and sections, of which only those in sight are in the page. */
export const BoardLayout = component<BoardLayoutProps<LayoutTrack, LayoutTrack>>(
  'tavrikBoardLayout',
  (props, scope) => {
    const layout = peek(props.layout$)
    const { renderCell, renderSection, renderEnd, renderBelow } = props
    const { logic, viewport, columns$, sections$, columnWidth$, rowHeights$, cells$ } = layout
    const activeColumn$ = scope.DistinctObservableValue(() =>
      Math.round(logic.scrollLeft$.getValue() / (columnWidth$.getValue() || 1)),
    )
    const attach = directive<HTMLElement>(
      nativeScrolling(scope, logic, viewport),
      keepsUsedCells(scope, layout.keepRendered),
      // On phones it scrolls by whole columns, which does not show in its styles.
      dragAndDropScroll({ direction: 'both' }),
      scrollSnapping(scope, { isOffOnTablets: true }),
      dragScrollable(scope, { ignored: () => ['[data-track]', 'input, textarea', ...(props.ignoresPress() ?? [])] }),
      ...(peek(props.directives$) ?? []),
    )
    const shownSections$ = scope.ComputedObservableValue(() => {
      const heights = rowHeights$.getValue()
      const { first, last } = layout.shownSections$.getValue()
      let y = 0
      return sections$.getValue().flatMap((section, index) => {
        const start = y
        y += heights[index] ?? 0
        return index >= first && index <= last ? { key: section.key, section, y: start } : []
      })
    })

    const renderPlace = (place$: Observable<BoardCellPlace<LayoutTrack, LayoutTrack>>) => {
      const { key, x, y, width, height, columnIndex, sectionIndex } = place$.getValue()
      const isLast = columnIndex > 0 && columnIndex === columns$.getValue().length - 1 && !layout.hasEnd$.getValue()
      return (
        <div
          class="tavrik-board-layout__cell"
          role="presentation"
          data-cell={key}
          style={{ insetInlineStart: `${x}px`, insetBlockStart: `${y}px`, width: `${width}px`, height: `${height}px` }}
          {...{ 'tavrik-ui-scroll-snapping-row': '', 'virtual-scroller-index': sectionIndex }}
        >
          <div
            class={classes('tavrik-board-layout__content', isLast && 'tavrik-board-layout__content--last')}
            role="presentation"
            {...{ 'tavrik-ui-scroll-snapping-column': '', 'virtual-scroller-index': columnIndex }}
          >
            <CellContent place$={place$}>{renderCell}</CellContent>
          </div>
        </div>
      )
    }

    const heightOfSections = () => sum(rowHeights$.getValue().slice(0, sections$.getValue().length))

    return () => {
      const count = columns$.getValue().length
      return (
        <div class="tavrik-board-layout">
          {/* biome-ignore lint/a11y/useSemanticElements: it is no group of fields */}
          <div
            ref={attach}
            class={classes(
              'tavrik-board-layout__ground ui-scroll',
              layout.hasSections && 'tavrik-board-layout__ground--sections',
            )}
            role="group"
            aria-label={props.label$.getValue()}
          >
            <div class="tavrik-board-layout__canvas" role="presentation">
              {renderSection && (
                <TavRepeat each$={shownSections$} by="key">
                  {section$ => (
                    <div class="tavrik-board-layout__section" style={{ insetBlockStart: `${section$.getValue().y}px` }}>
                      {renderSection(section$.getValue().section)}
                    </div>
                  )}
                </TavRepeat>
              )}
              <TavRepeat each$={cells$} by="key">
                {renderPlace}
              </TavRepeat>
              <div
                class="tavrik-board-layout__end"
                style={{
                  insetInlineStart: `${count * columnWidth$.getValue()}px`,
                  width: `${columnWidth$.getValue()}px`,
                }}
              >
                {renderEnd()}
              </div>
              {layout.hasSections && (
                <div class="tavrik-board-layout__end" style={{ insetBlockStart: `${heightOfSections()}px` }}>
                  {renderBelow()}
                </div>
              )}
            </div>
          </div>
          {tavrikIsOnMobilePhone && count > 1 && count <= maxDots && (
            <div class="tavrik-board-layout__dots" aria-hidden="true">
              {columns$.getValue().map(({ key }, index) => (
                <span key={key} data-active={index === activeColumn$.getValue() || undefined} />
              ))}
            </div>
          )}
        </div>
      )
    }
  },
) as unknown as <Column extends LayoutTrack, Section extends LayoutTrack>(
  props: BoardLayoutProps<Column, Section>,
) => VNode

/** Is not rendered again when only its place changes. */
const CellContent = component<{
  place$: Observable<BoardCellPlace<LayoutTrack, LayoutTrack>>
  children: (column: LayoutTrack, section: LayoutTrack) => ComponentChildren
}>('tavrikBoardCellContent', ({ place$, children }) => {
  const { column, section } = peek(place$)
  return () => children(column, section)
})
