/**
 * What strangers bring into a list is what its forms ask for, whichever request they send, and with its last form it
 * closes. Tells of each submission by mail: a repeated one changes nothing, and so is told once.
 */
import { memoize } from 'es-toolkit'
import type { ActionName, PayloadOf } from '#contract/define'
import { hasAllId } from '#contract/lists'
import type { User } from '#contract/users'
import type { ListView } from '#contract/views'
import { TavrikError } from '#shared/errors/errors'
import { getLanguageForTag } from '#shared/formats/languages'
import { getLocalizedUserSettings } from '#shared/settings/settings'
import { viewTypes } from '#shared/views/view-types'
import { closeWithoutForms, openAgain } from '../accesses/publishing'
import { readAccount, readerOf } from '../accounts/people'
import type { ResourceChange } from '../action'
import { type Consequence, defineConsequences } from '../consequences'
import { limits } from '../limits/limits'
import { getRecord } from '../lists/records'
import { log } from '../log'
import { mailer } from '../mail/mailer.service'
import { findRight, listTarget } from '../rights/rights'
import { listViewTable } from '../views/records'
import { findForms, mayOnlyWrite, readFormPages } from './asked'
import { noteAskedFilters } from './asked-filters'
import { findRecipients, type Submission, writeConfirmation } from './confirmation'
import { maySendAnswers, signMails } from './mails-by'

function findSubmissions({ database, changes, causeOf }: Consequence): Submission[] {
  return changes.flatMap(change => {
    const cause = causeOf(change)
    if (change.resource !== 'LIST_ENTRY' || change.before || !change.after) return []
    if (cause?.action !== 'SUBMIT_LIST_ENTRY_FORM') return []
    const { formViewId } = cause.payload as unknown as PayloadOf<'SUBMIT_LIST_ENTRY_FORM'>
    const entry = change.after
    // An entry of another list can change with it.
    if (entry.uuid !== (cause.identifiers as { uuid: string }).uuid) return []
    const form = listViewTable
      .findAll(database, 'listId = ? AND type = ? AND deprecated_at IS NULL', entry.listId, viewTypes.FORM)
      .find(view => hasAllId(view, formViewId))
    const author =
      form && readAccount(database, form.userId ?? getRecord(database, 'lists', form.listId).created_by ?? 0)
    return form && author ? [{ form, pages: readFormPages(database, form), entry, author }] : []
  })
}

const isForm = (view: ListView | undefined) =>
  view !== undefined && view.type === viewTypes.FORM && view.isPublic === true && !view.deprecated_at

function followForms(what: Consequence): ResourceChange[] {
  return what.changes.flatMap(({ resource, before, after }) => {
    if (resource !== 'VIEW' || !before || !after || isForm(before) === isForm(after)) return []
    const { listId, deprecated_at, updated_at } = before
    return isForm(after)
      ? openAgain(what, listId, deprecated_at ?? (updated_at as string))
      : closeWithoutForms(what, listId)
  })
}

/** Their answers are looked at where they come in. */
const takingAnswers: readonly (ActionName | undefined)[] = [
  'SUBMIT_LIST_ENTRY_FORM',
  'CREATE_LIST_ENTRY',
  'CREATE_LIST_ENTRIES_BULK',
  'CREATE_SUBENTRY',
  'CREATE_SUBENTRIES_BULK',
]

/**
 * Moving, copying and the like bring what no question asks for. What follows from a change has no cause.
 * Whoever has no other way into the list sends so many forms, with an account as without: guests are counted with all that
 * they write.
 */
function checkNewEntries({ runtime, database, caller, changes, causeOf }: Consequence): void {
  const findWay = memoize((listId: number) => {
    const right = findRight({ database, caller }, listTarget(listId))
    if (!right || !mayOnlyWrite(right.roleId)) return undefined
    return right.provider ? 'formAlone' : findForms(database, listId).length ? 'form' : undefined
  })
  let sent = 0
  for (const change of changes) {
    const cause = causeOf(change)
    if (change.resource !== 'LIST_ENTRY' || change.before || !change.after || !cause) continue
    const way = findWay(change.after.listId)
    if (way && !takingAnswers.includes(cause.action))
      throw new TavrikError('FORBIDDEN', 'Whoever may only write fills in forms')
    if (way === 'formAlone') sent++
  }
  if (caller.user && sent) limits(runtime).count('formsOfPerson', `#${caller.user.id}`, sent)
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
function findReader({ caller }: Consequence, { author }: Submission): User {
  const { user, languages } = caller
  const settings = user ? user.settings : languages && getLocalizedUserSettings(getLanguageForTag(languages), languages)
  const { timezone } = readerOf(caller)
  return { ...author, ...(timezone && { timezone }), ...(settings && { settings }) }
}

export default defineConsequences({
  recordFirst(what) {
    noteAskedFilters(what)
    return [...followForms(what), ...signMails(what)]
  },
  check: checkNewEntries,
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
      const informed = maySendAnswers(consequence.database, submission.form) ? owners : []
      Promise.all([tell(informed, submission.author), tell(known, findReader(consequence, submission))]).catch(error =>
        log('The mail about a form', error),
      )
    }
  },
})
