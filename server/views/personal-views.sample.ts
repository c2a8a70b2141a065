import { createUUID } from '#shared/utils/random'
import { type UserViewType, viewTypes } from '#shared/views/view-types'
import { defineSample } from '../sample/define-sample'
import type { Text } from '../sample/texts'

/** What the user sees of all lists at once. */
export default defineSample(({ act, words, lists }) => {
  const dates = (list: typeof lists.rebrand, color: string) => ({
    ...{ listId: list.listId, dateElementId: list.field('dueDate').id },
    ...{ color, visible: true },
  })
  const views: readonly [UserViewType, Text, object?][] = [
    [viewTypes.USER_TODAY, ['Today', 'Heute']],
    [viewTypes.USER_AGENDA, ['Agenda', 'Agenda']],
    [
      viewTypes.USER_KANBAN,
      ['Board', 'Tafel'],
      { groupByElementKey: 'role:stage', hiddenGroupKeys: ['_NO_VALUE_KEY_'] },
    ],
    [viewTypes.USER_RESOURCE_PLANNING, ['Workload', 'Auslastung']],
    [viewTypes.USER_ASSIGNMENTS, ['Assigned to me', 'Mir zugewiesen']],
    [
      viewTypes.USER_CALENDAR,
      ['Calendar', 'Kalender'],
      { viewMode: 'month', sources: [dates(lists.rebrand, '#fa8b1d'), dates(lists.cafe, '#439ba1')] },
    ],
  ]
  for (const [type, name, settings = {}] of views)
    act('CREATE_USER_VIEW', { uuid: createUUID() }, { type, name: words(name), settings })
  return undefined
})
