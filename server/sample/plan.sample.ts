import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { defineSample } from './define-sample'

/** The way to the opening as a timeline: what waits for what, and who has how much to do. */
export default defineSample(({ act, translate, lists: { cafe } }) => {
  const { listId } = cafe
  act(
    'UPDATE_LIST',
    { id: listId },
    { settings: { colorfulEntries: { categoriesElementUuid: cafe.field('part').uuid } } },
  )
  const settings = {
    unit: 'week',
    showResourcePlanning: true,
    workloadElementShortId: cafe.field('workload').shortId,
    assignmentsElementShortId: cafe.field('assignments').shortId,
    [cafe.field('subtasks').uuid]: { isHidden: true },
    [cafe.field('assignments').uuid]: { isHidden: false, width: '110px' },
    [cafe.field('title').uuid]: { isHidden: false, width: '270px' },
  }
  const view = { name: translate('SAMPLES.PLAN'), type: viewTypes.GANTT, settings, isPublic: true }
  act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, view)
})
