import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { defineSample } from '../sample/define-sample'
import type { SampleList } from '../sample/lists'

type WidgetPlace = [columns: number, height: number, offsetColumns: number, offsetTop: number]
const widget = (type: string, title: string, place: WidgetPlace, settings: object) => {
  const [columns, height, offsetColumns, offsetTop] = place
  return { uuid: createUUID(), type, title, columns, height, offsetColumns, offsetTop, settings }
}

/** Called as what it is divided by, or as what it sums up. */
function chart(
  list: SampleList,
  by: string,
  place: WidgetPlace,
  settings: { chartTypeKey: string; sumOf?: string },
): object {
  const { sumOf, chartTypeKey } = settings
  return widget('listChart', list.field(sumOf ?? by).name, place, {
    chartTypeKey,
    groupByLevel1ElementUuid: list.field(by).uuid,
    ...(sumOf && { aggregateByElementUuid: list.field(sumOf).uuid }),
    ...(by === 'assignments' && { groupByLevel2ElementUuid: 'taskStatus' }),
  })
}

/** The lists that were opened last, when the projects end, and a dashboard of one of them. */
export default defineSample(({ act, database, day, lists: { rebrand, cafe, suppliers }, translate }) => {
  const find = database.prepare('SELECT shortId FROM lists WHERE id = ?')
  const recentListShortIds = [rebrand, cafe, suppliers].map(
    ({ listId }) => (find.get(listId) as { shortId: string }).shortId,
  )
  act('UPDATE_CURRENT_USER_SETTINGS', {}, { recentListShortIds })
  act('UPDATE_LIST', { id: rebrand.listId }, { settings: { startDate: day(-28), endDate: day(33) } })
  act('UPDATE_LIST', { id: cafe.listId }, { settings: { startDate: day(-21), endDate: day(21) } })

  const note = {
    text: translate('SAMPLES.THE_CLIENT_LIKES_THE_TALL_K'),
    font: 'arial',
    backgroundColor: '#fff9c6',
    textColor: '#000000',
  }
  const widgets = [
    chart(rebrand, 'stage', [4, 300, 0, 0], { chartTypeKey: 'doughnut' }),
    chart(rebrand, 'phase', [5, 300, 4, 0], { chartTypeKey: 'bar', sumOf: 'budget' }),
    widget('stickyNote', '', [3, 300, 9, 0], note),
    chart(rebrand, 'assignments', [7, 360, 0, 300], { chartTypeKey: 'bar' }),
    chart(rebrand, 'tags', [5, 360, 7, 300], { chartTypeKey: 'doughnut' }),
  ]
  const view = { name: translate('VIEW_MODI.WIDGETS'), type: viewTypes.WIDGETS, isPublic: true, settings: { widgets } }
  act('CREATE_LIST_VIEW', { listId: rebrand.listId, uuid: createUUID() }, view)
  // Nobody can make one any more, but those that there are still open.
  const settings = { x: rebrand.field('phase').shortId, y: [rebrand.field('budget').shortId], type: 'ColumnChart' }
  const graph = { name: translate('SAMPLES.BUDGET'), type: viewTypes.GRAPH, isPublic: true, settings }
  act('CREATE_LIST_VIEW', { listId: rebrand.listId, uuid: createUUID() }, graph)
})
