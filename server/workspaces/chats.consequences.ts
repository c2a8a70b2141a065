/** A private chat is shown by the name and picture of the other person, so it follows them. */
import { isEqual } from 'es-toolkit'
import type { Account } from '#contract/accounts'
import { getPrivateChatUsers } from '#shared/places/tree'
import { toPublicUser } from '../accounts/people'
import { defineConsequences } from '../consequences'
import { changeWorkspace } from '../lists/changing'
import { findPrivateChats } from './chats'

export default defineConsequences({
  record: ({ database, user, now, changes }) =>
    changes.flatMap(({ resource, before, after }) => {
      if (resource !== 'CURRENT_USER' || !before || !after) return []
      const person = toPublicUser(after as Account)
      if (isEqual(toPublicUser(before as Account), person)) return []
      return findPrivateChats(database, person.id).flatMap(chat => {
        const privateChatUsers = getPrivateChatUsers(chat).map(each => (each.id === person.id ? person : each))
        return changeWorkspace({ database, caller: { user }, now }, chat.id, { privateChatUsers }).changes
      })
    }),
})
