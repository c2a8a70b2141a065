import './emoji-picker.css'
import { directive, ObservableValue, peek, tavrikIsOnMobile, text } from '#client/core'
import {
  classes,
  defineDialog,
  Empty,
  nativeScrolling,
  rowsOf,
  SearchField,
  VirtualRows,
  VirtualScrollerLogic,
} from '#client/ui'
import { addRecent, type EmojiRow, groupsWithRecent, rowsOfGroups } from './emoji-groups'

const cellPx = tavrikIsOnMobile ? 45 : 35
const searchDelayMs = 500

/** All emojis, those used last first. The first press chooses. */
export const TavrikEmojiPicker = defineDialog<object, string>(
  'TavrikEmojiPicker',
  {
    mode: 'dropdown',
    isForm: false,
    showHeader: tavrikIsOnMobile,
    swipeToDismiss: false,
    dialogClassNames: ['tavrik-emoji-picker'],
  },
  (_, scope, $dialog) => {
    const recent$ = scope.PersistedObservableValue<readonly string[]>({
      key: 'tavrik-emoji-picker-recent-emojis',
      value: [],
    })
    const groups = groupsWithRecent(peek(recent$))
    const searchQuery$ = ObservableValue('')
    const query$ = scope.DebouncedObservableValue(searchQuery$, searchDelayMs)
    const viewport = { viewportWidth$: ObservableValue(0), viewportHeight$: ObservableValue(0) }
    const columnCount$ = scope.ComputedObservableValue(() =>
      Math.max(1, Math.floor(viewport.viewportWidth$.getValue() / cellPx)),
    )
    const rows$ = scope.ComputedObservableValue([columnCount$, query$], (columns, query) =>
      rowsOfGroups(groups, columns, query),
    )
    const scroller = VirtualScrollerLogic({
      ...viewport,
      columnWidth$: ObservableValue<number | undefined>(undefined),
      columnCount$: ObservableValue(1),
      rowHeight$: ObservableValue<number | undefined>(cellPx),
      rowCount$: scope.ComputedObservableValue(() => rows$.getValue().length),
      preRenderRows: 1,
    })
    scope.own(scroller.destroy)
    const source$ = scope.ComputedObservableValue(() => rowsOf(rows$.getValue(), 'key'))
    scope.own(
      searchQuery$.onChange((query, before = '') => query.trim() && !before.trim() && scroller.scrollTop$.setValue(0)),
    )
    const activeGroup$ = scope.ComputedObservableValue(
      () => rows$.getValue()[scroller.firstRenderedRowIndex$.getValue() + 1]?.group,
    )

    $dialog.setCloseHandler(({ reject }) => reject())
    function choose(emoji: string): void {
      recent$.setValue(addRecent(peek(recent$), emoji))
      void $dialog.finish(emoji)
    }
    /** Whoever knows the word needs no pointer. */
    function chooseFirst(event: KeyboardEvent): void {
      const query = peek(searchQuery$)
      if (event.key !== 'Enter' || event.isComposing || !query.trim()) return
      event.preventDefault()
      const first = rowsOfGroups(groups, 1, query).find(row => row.type === 'emojis')?.emojis[0]
      if (first) choose(first.emoji)
    }
    function goToGroup(slug: string): void {
      searchQuery$.setValue('')
      const index = rowsOfGroups(groups, peek(columnCount$)).findIndex(
        row => row.type === 'group' && row.group === slug,
      )
      // The full list comes back first.
      scope.after(peek(query$) ? searchDelayMs + 50 : 0, () => scroller.scrollTop$.setValue(index * cellPx))
    }
    const scrolls = directive(nativeScrolling(scope, scroller, viewport))

    const drawRow = (row: EmojiRow) =>
      row.type === 'group' ? (
        <h3 class="tavrik-emoji-picker__group">{text(row.translateId)}</h3>
      ) : (
        row.emojis.map(({ emoji, name }) => (
          <button
            key={emoji}
            type="button"
            class="tavrik-emoji-picker__emoji"
            aria-label={name}
            title={name}
            onClick={() => choose(emoji)}
          >
            {emoji}
          </button>
        ))
      )
    return () => (
      <>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: hears a key of the field inside it */}
        <div class="tavrik-emoji-picker__search" onKeyDown={chooseFirst}>
          <SearchField value$={searchQuery$} autofocus />
        </div>
        <div class="tavrik-emoji-picker__tabs" role="toolbar" aria-label={text('EMOJI_PICKER.GROUPS')}>
          {groups.map(({ slug, icon, translateId }) => (
            <button
              key={slug}
              type="button"
              class={classes('tavrik-emoji-picker__tab')}
              aria-label={text(translateId)}
              title={text(translateId)}
              aria-pressed={activeGroup$.getValue() === slug}
              onClick={() => goToGroup(slug)}
            >
              {icon}
            </button>
          ))}
        </div>
        {query$.getValue().trim() && !rows$.getValue().length && (
          <Empty icon="search-off" title={text('UI.NOTHING_FOUND.TITLE')} text={text('UI.ICON.IN_ENGLISH')} />
        )}
        <div class="tavrik-emoji-picker__rows" ref={scrolls} style={{ '--cell': `${cellPx}px` }}>
          <div>
            <VirtualRows scroller={scroller} rows$={source$}>
              {(row$, placed) => (
                <div class="ui-virtual-rows__row tavrik-emoji-picker__row" ref={placed}>
                  {drawRow(row$.getValue())}
                </div>
              )}
            </VirtualRows>
          </div>
        </div>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikEmojiPicker: typeof TavrikEmojiPicker
  }
}
