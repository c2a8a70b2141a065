/**
 * The activities of a list or workspace, as far as its copy wants them: page by page, by the time of their last change.
 */
import type { Activity } from '#contract/activities'
import type { Watermark } from '#contract/synchronization'
import { activityTypes } from '#shared/constants/data-model/activities'
import { activitiesOf, dropUnseenActivities, takeActivities } from '../activities/take'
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

/**
 * Of a list of which somebody sees only some entries, pages and the overview may have read more before its copy begins:
 * with other rights, or of an entry that has left their sight.
 */
const isFirstOfSome = (record: RecordOf<Subject>): boolean =>
  'syncId' in record &&
  (record.syncId ?? 'all') !== 'all' &&
  !record.nextActivitiesWatermark &&
  !record.wasSynchronizedAtLeastOnce

const activities = {
  isOutdated: (record: RecordOf<Subject>, times: TimesOf<Subject>) =>
    isNewer(timeOf(record, times), record.nextActivitiesWatermark?.updated_at) || isFirstOfSome(record),
  async update<S extends Subject>(given: Replica<S>) {
    const copy = given as unknown as Replica<Subject>
    const { subject } = copy
    const read: Activity[] = []
    if (isFirstOfSome(copy.getRecord())) await copy.write(step => void read.push(...activitiesOf(step, subject)))
    const seen = new Set<string>()
    for (let isFull = true; isFull; ) {
      const { activities, nextWatermark } = await askForPage(copy)
      for (const { uuid } of activities) seen.add(uuid)
      isFull = activities.length >= copy.pageLength
      if (!activities.length) break
      await copy.write(step => takeActivities(step, subject, activities))
      await copy.note({ nextActivitiesWatermark: nextWatermark as Watermark })
    }
    if (read.length && isList(subject)) await copy.write(step => dropUnseenActivities(step, subject, read, seen))
  },
}

export default defineReplicas({ list: { activities }, workspace: { activities } })
