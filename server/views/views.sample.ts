import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { defineSample } from '../sample/define-sample'

/** The tasks of one list, as people look at them for one reason or another. */
export default defineSample(({ act, words, lists: { rebrand } }) => {
  const { listId } = rebrand
  const views = [
    { name: words(['Table', 'Tabelle']), type: viewTypes.TABLE },
    {
      name: words(['Board', 'Tafel']),
      type: viewTypes.KANBAN,
      settings: {
        sortByX: rebrand.field('stage').shortId,
        aggregateBy: rebrand.field('budget').shortId,
        maxNumberOfElementsInBadge: 4,
        badgeImagePosition: 'top',
      },
    },
    { name: words(['List', 'Liste']), type: viewTypes.LIST },
    { name: words(['Hierarchy', 'Hierarchie']), type: viewTypes.HIERARCHY },
    { name: words(['Files', 'Dateien']), type: viewTypes.FILES, settings: { filesGroupBy: 'type' } },
    {
      name: words(['By phase', 'Nach Phase']),
      type: viewTypes.TABLE,
      settings: { groupBy: [rebrand.field('phase').uuid] },
    },
  ]
  for (const view of views) act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, { ...view, isPublic: true })
})
