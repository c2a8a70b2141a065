import { createUUID } from '#shared/utils/random'
import { type UserViewType, viewTypes } from '#shared/views/view-types'
import { defineSample } from '../sample/define-sample'
import type { TextKey } from '../texts'

/** What the user sees of all lists at once. */
export default defineSample(({ act, translate, lists }) => {
  const dates = (list: typeof lists.rebrand, color: string) => ({
    listId: list.listId,
    dateElementId: list.field('dueDate').id,
    color,
    visible: true,
  })
  const views: readonly [UserViewType, TextKey, object?][] = [
    [viewTypes.USER_TODAY, 'USER_VIEW_NAMES.USER_TODAY'],
    [viewTypes.USER_AGENDA, 'USER_VIEW_NAMES.USER_AGENDA'],
    [
      viewTypes.USER_KANBAN,
      'VIEW_MODI.KANBAN',
      { groupByElementKey: 'role:stage', hiddenGroupKeys: ['_NO_VALUE_KEY_'] },
    ],
    [viewTypes.USER_RESOURCE_PLANNING, 'USER_VIEW_NAMES.USER_RESOURCE_PLANNING'],
    [viewTypes.USER_ASSIGNMENTS, 'USER_VIEW_NAMES.USER_ASSIGNMENTS'],
    [
      viewTypes.USER_CALENDAR,
      'VIEW_MODI.CALENDAR',
      { viewMode: 'month', sources: [dates(lists.rebrand, '#fa8b1d'), dates(lists.cafe, '#439ba1')] },
    ],
  ]
  for (const [type, name, settings = {}] of views)
    act('CREATE_USER_VIEW', { uuid: createUUID() }, { type, name: translate(name), settings })
  return undefined
})
