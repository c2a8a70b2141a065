import { groupBy } from 'es-toolkit'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import { defineConsequences } from '../consequences'
import { remembered } from '../core/remembered'
import { courier } from './courier.service'
import { writeMessages } from './news'
import { addMessage, webhooks } from './records'

const listIdOf = ({ resource, after }: ResourceChange): number =>
  ((resource === 'LIST_ENTRY' || resource === 'LIST_ACTIVITY' || resource === 'NOTIFICATION') && after?.listId) || 0

const findWebhooks = remembered(['webhooks'], (database, listId: number) =>
  webhooks.findAll(database, 'listId = ?', listId),
)

export default defineConsequences({
  /** After all others: the activities and notifications that they add stand among the changes by now. */
  record({ database, changes }) {
    for (const [listId, ofList] of Object.entries(groupBy(changes, listIdOf))) {
      for (const webhook of findWebhooks(database, Number(listId))) {
        const user = readAccount(database, webhook.created_by)
        for (const message of user ? writeMessages(database, user, webhook, ofList) : []) addMessage(database, message)
      }
    }
    return []
  },
  tell({ runtime, database, changes }) {
    for (const listId of new Set(changes.map(listIdOf)))
      if (findWebhooks(database, listId).length) courier(runtime).wake()
  },
})
