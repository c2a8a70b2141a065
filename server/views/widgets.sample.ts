import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { defineSample } from '../sample/define-sample'

/** The lists that were opened last, which makes home a dashboard, and one of the project. */
export default defineSample(({ act, database, lists: { rebrand, cafe, suppliers }, translate }) => {
  const find = database.prepare('SELECT shortId FROM lists WHERE id = ?')
  const recentListShortIds = [rebrand, cafe, suppliers].map(
    ({ listId }) => (find.get(listId) as { shortId: string }).shortId,
  )
  act('UPDATE_CURRENT_USER_SETTINGS', {}, { recentListShortIds })
  const view = { name: translate('VIEW_MODI.WIDGETS'), type: viewTypes.WIDGETS, isPublic: true }
  act('CREATE_LIST_VIEW', { listId: rebrand.listId, uuid: createUUID() }, view)
  // Nobody can make one any more, but those that there are still open.
  const settings = { x: rebrand.field('phase').shortId, y: [rebrand.field('budget').shortId], type: 'ColumnChart' }
  const graph = { name: translate('SAMPLES.BUDGET'), type: viewTypes.GRAPH, isPublic: true, settings }
  act('CREATE_LIST_VIEW', { listId: rebrand.listId, uuid: createUUID() }, graph)
})
