import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { defineSample } from '../sample/define-sample'

/** The tasks of one list, as people look at them for one reason or another. */
export default defineSample(({ act, translate, lists: { rebrand } }) => {
  const { listId } = rebrand
  const views = [
    { name: translate('VIEW_MODI.TABLE'), type: viewTypes.TABLE },
    {
      name: translate('VIEW_MODI.KANBAN'),
      type: viewTypes.KANBAN,
      settings: {
        sortByX: rebrand.field('stage').shortId,
        aggregateBy: rebrand.field('budget').shortId,
        maxNumberOfElementsInBadge: 4,
        badgeImagePosition: 'top',
      },
    },
    { name: translate('VIEW_MODI.LIST'), type: viewTypes.LIST },
    { name: translate('VIEW_MODI.HIERARCHY'), type: viewTypes.HIERARCHY },
    { name: translate('USER_VIEW_NAMES.USER_FILES'), type: viewTypes.FILES, settings: { filesGroupBy: 'type' } },
    {
      name: translate('SAMPLES.BY_PHASE'),
      type: viewTypes.TABLE,
      settings: { groupBy: [rebrand.field('phase').uuid] },
    },
  ]
  for (const view of views) act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, { ...view, isPublic: true })
})
