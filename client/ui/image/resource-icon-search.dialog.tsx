/*
 * Lets a person search the icons and closes with the one pressed. Typing goes through a debounced
 * query, which filters the loaded words; the icons found are drawn in steps that grow as the end
 * is scrolled into view. Without a query the icons of the views come first, in a grid of their
 * own. Both grids share one handler, which finishes the dialog with the whole icon.
 */
import { directive, getIconClassNamesForViewType, load, ObservableValue, peek, text } from '#client/core'
import { viewTypes } from '#shared/views/view-types'
import { defineDialog } from '../dialog/dialog'
import { DialogContent, DialogHeader } from '../dialog/page-parts'
import { iconOf } from '../icons/class-names.mjs'
import { SearchField } from '../input/input'
import { Empty } from '../load/empty'
import { Loaded } from '../load/loaded'
import { type FoundIcon, findIcons, type IconWords, loadIconWords } from './find-icons'
import { IconGrid } from './icon-grid'

const views = [
  'WIDGETS',
  'GROUPED_BAR_CHART',
  'GROUPED_PIE_CHART',
  'CALENDAR',
  'TODAY',
  'AGENDA',
  'ALL',
  'KANBAN',
  'RESOURCE_PLANNING',
  'ASSIGNMENTS',
  'DONE',
  'FILES',
] as const
const viewIcons = (): FoundIcon[] =>
  views.map(view => ({
    id: `USER_${view}`,
    name: text(`USER_VIEW_NAMES.USER_${view}`),
    classNames: getIconClassNamesForViewType(viewTypes[`USER_${view}`]),
  }))

/** So many more are drawn whenever the end comes into view. */
const page = 160

/** Any icon there is. The first press chooses. */
export const ResourceIconSearchDialog = defineDialog<{ selected?: string | null }, FoundIcon>(
  'ResourceIconSearchDialog',
  { size: 'small', isForm: false },
  ({ selected$ }, scope, $dialog) => {
    const words = load(scope, loadIconWords)
    const typed$ = ObservableValue('')
    const query$ = scope.DebouncedObservableValue(typed$, 200)
    const count$ = ObservableValue(page)
    // A new query starts again at 160 icons; otherwise a long scroll before it would make every
    // later search draw as many.
    scope.own(query$.onChange(() => count$.setValue(page)))
    $dialog.setCloseHandler(({ reject }) => reject())

    const choose = (icon: FoundIcon) => void $dialog.finish(icon)
    // Icons are compared by what `iconOf` makes of their class names, so different class names for
    // the same icon count as the same choice.
    const isSelected = ({ classNames }: FoundIcon) => iconOf(classNames) === iconOf(selected$.getValue())
    const asksForMore = directive((end: HTMLElement) => {
      // Only the latest entry tells whether the end is in view now. An observer also reports once
      // when it starts, and the end element is keyed by the count, so each step brings a new one:
      // while the end stays in view, 160 grows to 320, then 480, until everything found is drawn.
      const observer = new IntersectionObserver(
        seen => seen.at(-1)?.isIntersecting && count$.setValue(peek(count$) + page),
      )
      observer.observe(end)
      return () => observer.disconnect()
    })
    function drawIcons(all: IconWords) {
      const query = query$.getValue().trim()
      const count = count$.getValue()
      const found = findIcons(all, query)
      if (!found.length)
        return <Empty icon="search-off" title={text('UI.NOTHING_FOUND.TITLE')} text={text('UI.ICON.IN_ENGLISH')} />
      return (
        <>
          {!query && (
            <IconGrid label={text('UI.ICON.OF_VIEWS')} icons={viewIcons()} isSelected={isSelected} onPress={choose} />
          )}
          <IconGrid
            label={text('UI.ICON.FOUND', { count: found.length })}
            icons={found.slice(0, count)}
            isSelected={isSelected}
            onPress={choose}
          />
          {count < found.length && <div key={count} ref={asksForMore} class="tavrik-icon-search__end" />}
        </>
      )
    }
    // Keyed by the query, the content is built anew for each search, so nothing such as a scroll
    // position carries over from the previous results.
    return () => (
      <>
        <DialogHeader title={text('LIST_SETTINGS_DIALOG.CUSTOM_ICON_DROPDOWN.HEADING')} />
        <div class="tavrik-icon-search__field">
          <SearchField value$={typed$} autofocus />
        </div>
        <DialogContent key={query$.getValue()} class="tavrik-icon-search__icons">
          <Loaded of={words}>{drawIcons}</Loaded>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ResourceIconSearchDialog: typeof ResourceIconSearchDialog
  }
}
