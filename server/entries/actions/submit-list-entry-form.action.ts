import type { ListEntry, NewEntry } from '#contract/entries'
import { dateElementBusinessDataNow } from '#shared/constants/data-model/fields'
import { createEntry } from '#shared/entries/create'
import type { EntryStep } from '#shared/entries/data'
import { getEntryDefaultsForElement } from '#shared/entries/defaults'
import { defineEntryAction } from '../entry-action'
import { readSeen } from '../visible-list'

/** Guests have no zone of their own: their today is that of the device on which they fill in the form. */
function todayOf({ now, elements }: EntryStep, listId: number, { created_at }: NewEntry, timezone: string) {
  const dated = Object.values(elements(listId) ?? {}).filter(
    ({ businessData }) => businessData?.date === dateElementBusinessDataNow,
  )
  const made = { now: created_at ?? now, user: { timezone } }
  return Object.assign({}, ...dated.map(element => getEntryDefaultsForElement(element, made))) as NewEntry
}

export default defineEntryAction(
  'SUBMIT_LIST_ENTRY_FORM',
  (work, { user, identifiers: { listId, uuid }, payload: { entry, formViewId, timezone } }) => {
    const known = work.sight.list.get(uuid)
    // Whoever got no answer sends the form again, maybe after loading the page anew: it is the same submission.
    const isRepeated = known !== undefined && (known.created_by ?? undefined) === user?.id
    if (!isRepeated) {
      const answers = work.answers(entry, { formId: formViewId })
      const today = user || !timezone ? {} : todayOf(work.step, listId, answers, timezone)
      createEntry(work.step, { listId, uuid, values: { ...today, ...answers } })
    }
    return work.show(uuid)
  },
  // Guests may read nothing of it, and know it by its uuid.
  { onRepeat: ({ identifiers, ...from }) => readSeen(from, identifiers) ?? (identifiers as ListEntry) },
)
