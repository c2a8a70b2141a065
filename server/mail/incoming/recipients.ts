/** For whom a mail is: the list, and who makes the entry there. */
import type { Account } from '#contract/accounts'
import type { List } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { type ListEmailSettings, readListEmailAddress } from '#shared/lists/list-email'
import { findByName, readAccount } from '../../accounts/people'
import { findRecord } from '../../lists/records'
import { findRight, findUserIds, listTarget, permits } from '../../rights/rights'
import type { Database } from '../../runtime'

export interface MailRecipient {
  list: List
  settings: ListEmailSettings
  creator: Account
  assigneeId?: number
}

const refuse = (key: 'NOT_FOUND' | 'FORBIDDEN', why: string) => new TavrikError(key, why, why)

const findPerson = (database: Database, username: string): Account | undefined => {
  const id = findByName(database, username)
  return id === undefined ? undefined : readAccount(database, id)
}

/** Throws with a reason for whoever has sent the mail. A wrong hash tells nothing of lists and people. */
export function getRecipient(database: Database, address: string, domain: string): MailRecipient {
  const read = readListEmailAddress(address)
  const list = read?.domain.toLowerCase() === domain ? findRecord(database, 'lists', read.listId) : undefined
  const settings = list?.settings?.emails as ListEmailSettings | null | undefined
  const isOpen = list && !list.deprecated_at && !list.isBuilding
  if (!read || !isOpen || !settings?.hash || settings.hash !== read.hash.toLowerCase())
    throw refuse('NOT_FOUND', 'No list has this address')

  const creator = findPerson(database, read.creator)
  const place = listTarget(read.listId)
  const right = creator && findRight({ database, caller: { user: creator } }, place)
  // Of those who may only fill in its forms a list takes nothing but the answers: the text of the mail would be lost.
  if (!creator || !permits(right, 'createListEntries') || !permits(right, 'getListEntries'))
    throw refuse('FORBIDDEN', `${read.creator} may not create entries in this list`)
  if (!read.assignee) return { list, settings, creator }

  const assigneeId = findByName(database, read.assignee)
  if (assigneeId === undefined || !findUserIds(database, place).includes(assigneeId))
    throw refuse('NOT_FOUND', `Nobody called ${read.assignee} belongs to this list`)
  return { list, settings, creator, assigneeId }
}
