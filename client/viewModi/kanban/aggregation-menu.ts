import { fieldViewOf } from '#client/controls'
import { text } from '#client/core'
import { iconOf, type MenuItems } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { canBeAddedUp, countAggregation, type KanbanSettings, shortIdOf } from './settings'

/** What the heads of a board can show: the number of entries, or the sum of a field. */
export const aggregationItems = (
  { aggregateBy }: KanbanSettings,
  elements: readonly ListElement[],
  choose: (aggregateBy: string) => void,
): MenuItems => [
  {
    title: text('KANBAN_VIEW.VIEW_SETTINGS.COUNT_OPTION'),
    isSelected: aggregateBy === countAggregation || aggregateBy === undefined,
    onPress: () => choose(countAggregation),
  },
  ...elements.filter(canBeAddedUp).map(element => ({
    title: element.name,
    icon: iconOf(fieldViewOf(element).iconClassNames),
    isSelected: shortIdOf(element) === aggregateBy,
    onPress: () => choose(shortIdOf(element)),
  })),
]
