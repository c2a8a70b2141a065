import type { Account, PublicUser } from '#contract/accounts'
import type { Workspace } from '#contract/lists'
import { readAccount, toPublicUser } from '../accounts/people'
import type { ActionCall } from '../action'
import { findRecords } from '../lists/records'
import type { Database } from '../runtime'
import { translatorFor } from '../texts'

/** Every chat has one, for what people promise there. */
export function addTaskList(
  { act, user }: Pick<ActionCall<'CREATE_WORKSPACE'>, 'act' | 'user'>,
  { id, ownerAppType }: Workspace,
): void {
  const name = translatorFor(user)('FIRST_LISTS.TASKS')
  act('CREATE_LIST', {}, { workspaceId: id, name, resourceType: 'taskList', ownerAppType: ownerAppType ?? undefined })
}

export const readChatUsers = (database: Database, ids: readonly number[]): PublicUser[] =>
  ids.map(id => toPublicUser(readAccount(database, id) as Account))

/** The oldest first, archived ones too. */
export const findPrivateChats = (database: Database, userId: number): Workspace[] =>
  findRecords(
    database,
    'workspaces',
    "privateChatUsers IS NOT NULL AND ? IN (privateChatUsers ->> '$[0].id', privateChatUsers ->> '$[1].id') ORDER BY id",
    userId,
  )
