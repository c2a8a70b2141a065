/** Tells of each submission by mail. A repeated one changes nothing, and so is told once. */
import type { PayloadOf } from '#contract/define'
import { hasAllId } from '#contract/lists'
import type { User } from '#contract/users'
import { getLanguageForTag } from '#shared/formats/languages'
import { getLocalizedUserSettings } from '#shared/settings/settings'
import { viewTypes } from '#shared/views/view-types'
import { readAccount } from '../accounts/people'
import { type Consequence, defineConsequences } from '../consequences'
import { limits } from '../limits/limits'
import { getRecord } from '../lists/records'
import { log } from '../log'
import { mailer } from '../mail/mailer.service'
import { listViews } from '../views/shelves'
import { findRecipients, type Submission, writeConfirmation } from './confirmation'
import { readFormPages } from './public-forms'

function findSubmissions({ database, changes, causeOf }: Consequence): Submission[] {
  return changes.flatMap(change => {
    const cause = causeOf(change)
    if (change.resource !== 'LIST_ENTRY' || change.before || !change.after) return []
    if (cause?.action !== 'SUBMIT_LIST_ENTRY_FORM') return []
    const { formViewId, timezone } = cause.payload as unknown as PayloadOf<'SUBMIT_LIST_ENTRY_FORM'>
    const entry = change.after
    // An entry of another list can change with it.
    if (entry.uuid !== (cause.identifiers as { uuid: string }).uuid) return []
    const form = listViews.table
      .findAll(database, 'listId = ? AND type = ? AND deprecated_at IS NULL', entry.listId, viewTypes.FORM)
      .find(view => hasAllId(view, formViewId))
    const author =
      form && readAccount(database, form.userId ?? getRecord(database, 'lists', form.listId).created_by ?? 0)
    return form && author ? [{ form, pages: readFormPages(database, form), entry, author, timezone }] : []
  })
}

/** Strangers must not have this server write to others as often as they like. */
function mayWriteTo(address: string, { runtime, caller }: Consequence): boolean {
  const sender = caller.user ? `#${caller.user.id}` : (caller.network ?? '')
  try {
    if (!caller.user) limits(runtime).count('mailFromNetwork', sender)
    limits(runtime).count('mailToAddress', `${address} ${sender}`)
    return true
  } catch {
    return false
  }
}

/** Whoever has filled it in reads the same thanks in the mail as on the page, and the times that they have typed. */
function findReader({ caller }: Consequence, { author, timezone }: Submission): User {
  const { user, languages } = caller
  const settings = user ? user.settings : languages && getLocalizedUserSettings(getLanguageForTag(languages), languages)
  const zone = user?.timezone ?? timezone
  return { ...author, ...(zone && { timezone: zone }), ...(settings && { settings }) }
}

export default defineConsequences({
  tell(consequence) {
    for (const submission of findSubmissions(consequence)) {
      const { owners, guests } = findRecipients(submission)
      const { send } = mailer(consequence.runtime)
      const tell = async (recipients: readonly string[], author: User) => {
        if (!recipients.length) return
        const letter = await writeConfirmation({ ...submission, author })
        await Promise.all(recipients.map(to => send({ ...letter, to })))
      }
      const known = guests.filter(address => mayWriteTo(address, consequence))
      Promise.all([tell(owners, submission.author), tell(known, findReader(consequence, submission))]).catch(error =>
        log('The mail about a form', error),
      )
    }
  },
})
