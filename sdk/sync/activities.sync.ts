/**
 * The activities of a list or workspace, as far as its copy wants them: page by page, by the time of their last change.
 */
import type { Watermark } from '#contract/synchronization'
import { activityTypes } from '#shared/constants/data-model/activities'
import { takeActivities } from '../activities/take'
import { defineReplicas, isNewer, type Replica } from './replicas'
import { isList, type RecordOf, type Subject, type TimesOf } from './subjects'

const { COMMENTS, CHAT, PRIVATE_CHAT } = activityTypes.FILTER
const timeKeys: Readonly<Record<number, 'comments' | 'chatActivities' | 'privateChatActivities'>> = {
  [COMMENTS]: 'comments',
  [CHAT]: 'chatActivities',
  [PRIVATE_CHAT]: 'privateChatActivities',
}
const timeOf = ({ activitiesFilter = 0 }: RecordOf<Subject>, times: TimesOf<Subject>) =>
  times[timeKeys[activitiesFilter] ?? 'activities']

/** Archived ones are asked for too, however old: a chat shows where they stood. */
function askForPage({ subject, ask, pageLength, getRecord }: Replica<Subject>) {
  const { activitiesFilter, nextActivitiesWatermark } = getRecord()
  const body = { filter: activitiesFilter, limit: pageLength, watermark: nextActivitiesWatermark }
  return isList(subject)
    ? ask('POST lists/:listAllId/activities/sync', body, { listAllId: subject.listId })
    : ask('POST workspaces/:workspaceAllId/activities/sync', body, { workspaceAllId: subject.workspaceId })
}

const activities = {
  isOutdated: (record: RecordOf<Subject>, times: TimesOf<Subject>) =>
    isNewer(timeOf(record, times), record.nextActivitiesWatermark?.updated_at),
  async update<S extends Subject>(given: Replica<S>) {
    const copy = given as unknown as Replica<Subject>
    for (let isFull = true; isFull; ) {
      const { activities, nextWatermark } = await askForPage(copy)
      if (!activities.length) return
      await copy.write(step => takeActivities(step, copy.subject, activities))
      await copy.note({ nextActivitiesWatermark: nextWatermark as Watermark })
      isFull = activities.length >= copy.pageLength
    }
  },
}

export default defineReplicas({ list: { activities }, workspace: { activities } })
