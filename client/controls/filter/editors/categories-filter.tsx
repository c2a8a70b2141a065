/*
 * Lets somebody pick the labels a term filters by. The term itself holds the chosen ids: each
 * press reads them, changes a copy and hands it to setTermValues. Only the search text and whether
 * the list is unfolded are kept in the component.
 */
import { anyStringMatches, component, ObservableValue, text } from '#client/core'
import { Button, classes, Dot, Icon, SearchField } from '#client/ui'
import type { Category } from '#contract/lists'
import { findOfferedCategories } from '../../categories/find-categories'
import { setTermValues, type TermEditorProps } from '../term-changes'

/** More than these are asked for. */
const defaultLimit = 15

/** Every label of the field stands there, and a press takes it in or out. */
export const CategoriesFilter = component<TermEditorProps>('mobrinUiCategoriesFilter', ({ filter$, term$ }) => {
  const showsAll$ = ObservableValue(false)
  const query$ = ObservableValue('')
  function toggle({ id }: Category): void {
    const filter = filter$.getValue()
    const term = term$.getValue()
    const chosen = new Set(term.filterCategories)
    // Set.delete returns true only if the id was there, so one call both tests and takes out. With
    // 1 and 2 chosen, pressing 2 leaves 1, and pressing 3 gives 1, 2 and 3.
    if (id !== undefined && !chosen.delete(id)) chosen.add(id)
    // The last argument turns false once no label is left, so the term no longer counts as filled.
    setTermValues({ filter, term }, { filterCategories: [...chosen] }, chosen.size > 0)
  }
  return () => {
    const term = term$.getValue()
    const isChosen = ({ id }: Category) => Boolean(id && term.filterCategories?.includes(id))
    const offered = findOfferedCategories(term.element)
    const query = query$.getValue().trim()
    const found = offered.filter(({ name }) => anyStringMatches([name], query))
    const showsAll = showsAll$.getValue()
    // Chosen labels stay in sight beyond the limit. With 20 found and the 18th chosen, 16 are
    // shown and the button offers 4 more. The search goes first, so a chosen label that does not
    // match it is hidden.
    const shown = found.filter((category, index) => showsAll || index < defaultLimit || isChosen(category))
    // This is 0 once all are shown, which is why the button has a second condition that keeps it
    // there for folding up.
    const count = found.length - shown.length
    return (
      <>
        {offered.length > defaultLimit && <SearchField value$={query$} />}
        {shown.map(category => (
          <CategoryChoice
            key={category.uuid}
            category={category}
            isChosen={isChosen(category)}
            onPress={() => toggle(category)}
          />
        ))}
        {(count > 0 || (showsAll && found.length > defaultLimit)) && (
          <Button kind="quiet" size="s" onPress={() => showsAll$.setValue(!showsAll)}>
            {showsAll ? text('FILTERS.SHOW_FEWER') : text('FILTERS.SHOW_MORE', { count })}
          </Button>
        )}
      </>
    )
  }
})

interface CategoryChoiceProps {
  category: Category
  isChosen: boolean
  onPress: () => void
}

/** A chosen one is a chip with a tick, the others are outlines of the same width. */
export const CategoryChoice = ({ category: { name, colorHex }, isChosen, onPress }: CategoryChoiceProps) => (
  <button
    type="button"
    class={classes('ui-chip tavrik-term__choice')}
    data-color={isChosen ? colorHex : undefined}
    aria-pressed={isChosen}
    onClick={onPress}
  >
    {isChosen ? <Icon name="check" /> : <Dot color={colorHex} />}
    <span class="ui-truncate" dir="auto">
      {name}
    </span>
  </button>
)
