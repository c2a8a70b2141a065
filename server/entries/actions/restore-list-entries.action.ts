import { mapValues, partition, pick, uniqBy } from 'es-toolkit'
import { type HeldReferences, isLeftInArchive, isRestorable, restoreEntries } from '#shared/entries/archive'
import { findEntries, uuidsOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { noteLeftAlone } from '#shared/utils/left-alone'
import { findPlaceInSeries, takeFormerPlace } from '../../recurrence/occurrences'
import { permits } from '../../rights/rights'
import type { Database } from '../../runtime'
import { defineEntryAction, divideSelection, type Work } from '../entry-action'

/** They are values like any other that somebody sends. */
const checkReferences = (work: Work, database: Database, given: HeldReferences): HeldReferences =>
  mapValues(given, ({ occurrence, ...values }, uuid) => {
    const before = work.sight.getEntry(uuid)
    const place = occurrence && findPlaceInSeries(database, work.step, before, occurrence)
    if (!Object.keys(values).length) return { occurrence: place }
    if (!permits(work.sight.right, 'updateListEntries')) throw new TavrikError('FORBIDDEN')
    return { ...work.answers(values, { before }), occurrence: place }
  })

export default defineEntryAction(
  'RESTORE_LIST_ENTRIES',
  (work, { database, identifiers: { listId }, payload }) => {
    const { shouldRestoreAll = false, references } = payload
    const selected = work.select(payload, shouldRestoreAll, isRestorable(shouldRestoreAll))
    const [left, own] = partition(findEntries(work.step, listId, selected), entry =>
      isLeftInArchive(work.step, payload, entry),
    )
    // As they are, so that the answer names them.
    for (const entry of left) noteLeftAlone(work.step.put(entry))
    const listEntryUuids = uuidsOf(own)
    const places = listEntryUuids.flatMap(uuid => {
      const occurrence = takeFormerPlace(database, work.step, work.sight.getEntry(uuid))
      return occurrence ? [[uuid, { occurrence }] as const] : []
    })
    const given = checkReferences(work, database, pick((references ?? {}) as HeldReferences, listEntryUuids))
    // A date that was archived, made anew and archived again comes back as one of its series once.
    const former = Object.fromEntries(
      uniqBy(places, ([, { occurrence }]) => `${occurrence.ruleId} ${occurrence.sequence}`),
    )
    restoreEntries(work.step, { listId, listEntryUuids, references: { ...former, ...given } })
    return work.changedHere()
  },
  {
    divide: divideSelection('shouldRestoreAll', (entry, { shouldRestoreAll }) => isRestorable(shouldRestoreAll)(entry)),
  },
)
