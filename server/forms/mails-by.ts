/**
 * Mails about a form hold all that somebody has entered. They go out with the rights of whoever has named their
 * recipients, as these are now: who was taken out of the list gets no more of them.
 */
import { isEqual } from 'es-toolkit'
import type { ListView } from '#contract/views'
import type { FormSettings } from '#shared/forms/pages'
import { viewTypes } from '#shared/views/view-types'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import type { Consequence } from '../consequences'
import { getRecord } from '../lists/records'
import type { LeftRunning } from '../rights/lent'
import { findOrganizationId, findRight, listTarget, permits, type WriteContext } from '../rights/rights'
import type { Database } from '../runtime'
import { listViewTable } from '../views/records'

const recipientsOf = (view: ListView | undefined): readonly string[] =>
  [(view?.settings as FormSettings | undefined)?.confirmationEmail ?? []].flat()

function findSetter(database: Database, { listId, userId, settings }: ListView): number | undefined {
  const { mailsBy } = settings as FormSettings
  return mailsBy ?? userId ?? getRecord(database, 'lists', listId).created_by ?? undefined
}

const isOwn = (database: Database, userId: number | undefined) => {
  const emails = (userId && readAccount(database, userId)?.emails) || []
  return (address: string) => emails.some(({ email }) => email.toLowerCase() === address.trim().toLowerCase())
}

function change(
  { database, now }: Pick<WriteContext, 'database' | 'now'>,
  before: ListView,
  settings: FormSettings,
): ResourceChange {
  const values = { settings: { ...before.settings, ...settings }, updated_at: now }
  return { resource: 'VIEW', before, after: listViewTable.change(database, before.id as number, values) }
}

/** The settings for a copy in the same list, which mails with the rights of the same person. */
export const copyMails = (database: Database, form: ListView): ListView['settings'] =>
  recipientsOf(form).length ? { ...form.settings, mailsBy: findSetter(database, form) } : form.settings

const settingThem: readonly unknown[] = ['CREATE_LIST_VIEW', 'UPDATE_LIST_VIEW']

/** Notes who has named them. Whoever copies a whole list has named nobody, and keeps no address but their own. */
export function signMails({ database, now, user, changes, causeOf }: Consequence): ResourceChange[] {
  return changes.flatMap((changed): ResourceChange[] => {
    if (changed.resource !== 'VIEW' || changed.after?.type !== viewTypes.FORM || !user) return []
    const { before, after } = changed
    const recipients = recipientsOf(after)
    const action = causeOf(changed)?.action
    if (!recipients.length || isEqual(recipients, recipientsOf(before)) || action === 'COPY_LIST_VIEW') return []
    const isChosen = settingThem.includes(action)
    const confirmationEmail = isChosen ? recipients : recipients.filter(isOwn(database, user.id))
    return [change({ database, now }, after, { confirmationEmail, mailsBy: user.id })]
  })
}

/** Whether those whom the form names still get its answers. */
export function maySendAnswers(database: Database, form: ListView): boolean {
  const setterId = findSetter(database, form)
  const user = setterId === undefined ? undefined : readAccount(database, setterId)
  const right = user && findRight({ database, caller: { user } }, listTarget(form.listId))
  return Boolean(right && permits(right, 'getListEntries') && !right.entryRestrictions && !right.elementRestrictions)
}

/** The forms by which answers go to a team, of somebody who leaves it. */
export function findMailsLeft(database: Database, userId: number): LeftRunning[] {
  const isOfLeaver = isOwn(database, userId)
  const withMails = `type = ${viewTypes.FORM} AND deprecated_at IS NULL AND settings ->> 'confirmationEmail' IS NOT NULL`
  return listViewTable.findAll(database, withMails).flatMap(form => {
    const organizationId = findOrganizationId(database, listTarget(form.listId))
    if (organizationId === undefined || findSetter(database, form) !== userId || !maySendAnswers(database, form))
      return []
    const pass: LeftRunning['pass'] = (mailsBy, now) => {
      const confirmationEmail = recipientsOf(form).filter(address => !isOfLeaver(address))
      return change({ database, now }, form, { confirmationEmail, mailsBy })
    }
    return { organizationId, pass }
  })
}
