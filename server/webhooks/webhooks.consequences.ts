import { groupBy } from 'es-toolkit'
import { readAccount } from '../accounts/people'
import type { Change } from '../action'
import { defineConsequences } from '../consequences'
import { courier } from './courier'
import { writeMessages } from './news'
import { webhooks } from './records'

const listIdOf = ({ resource, after }: Change): number =>
  ((resource === 'LIST_ENTRY' || resource === 'LIST_ACTIVITY' || resource === 'NOTIFICATION') && after?.listId) || 0

export default defineConsequences({
  tell({ runtime, database, changes }) {
    for (const [listId, ofList] of Object.entries(groupBy(changes, listIdOf))) {
      for (const webhook of webhooks.findAll(database, 'listId = ?', Number(listId))) {
        const user = readAccount(database, webhook.created_by)
        for (const message of user ? writeMessages(database, user, webhook, ofList) : []) courier(runtime).send(message)
      }
    }
  },
})
