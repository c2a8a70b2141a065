import { component, ObservableValue, text } from '#client/core'
import { Button, classes, Dot, Icon } from '#client/ui'
import type { Category } from '#contract/lists'
import { findOfferedCategories } from '../../categories/find-categories'
import { setTermValues, type TermEditorProps } from '../term-changes'

/** More than these are asked for. */
const defaultLimit = 15

/** Every label of the field stands there, and a press takes it in or out. */
export const CategoriesFilter = component<TermEditorProps>('mobrinUiCategoriesFilter', ({ filter$, term$ }) => {
  const showsAll$ = ObservableValue(false)
  function toggle({ id }: Category): void {
    const [filter, term] = [filter$.getValue(), term$.getValue()]
    const chosen = new Set(term.filterCategories)
    if (id !== undefined && !chosen.delete(id)) chosen.add(id)
    setTermValues({ filter, term }, { filterCategories: [...chosen] }, chosen.size > 0)
  }
  return () => {
    const term = term$.getValue()
    const offered = findOfferedCategories(term.element)
    const shown = showsAll$.getValue() ? offered : offered.slice(0, defaultLimit)
    const rest = offered.length - defaultLimit
    return (
      <>
        {shown.map(category => (
          <CategoryChoice
            key={category.uuid}
            category={category}
            isChosen={Boolean(category.id && term.filterCategories?.includes(category.id))}
            onPress={() => toggle(category)}
          />
        ))}
        {rest > 0 && (
          <Button kind="quiet" size="s" onPress={() => showsAll$.setValue(!showsAll$.getValue())}>
            {showsAll$.getValue() ? text('FILTERS.SHOW_FEWER') : text('FILTERS.SHOW_MORE', { count: rest })}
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
