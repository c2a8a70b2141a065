import { groupBy } from 'es-toolkit'
import type { Subscription } from '#contract/subscriptions'
import { defineConsequences } from '../consequences'

/** A person's other windows hear what they follow from now on, and what no longer. */
export default defineConsequences({
  tell({ changes, tell }) {
    const own = changes.flatMap(({ resource, before, after }) =>
      resource === 'SUBSCRIPTION'
        ? { action: after ? ('create' as const) : ('delete' as const), record: (after ?? before) as Subscription }
        : [],
    )
    for (const group of Object.values(groupBy(own, ({ action, record }) => `${action} ${record.userId}`))) {
      const [{ action, record }] = group as [(typeof own)[number]]
      tell.user(record.userId, {
        messagetype: 'push',
        modelName: 'subscriptions',
        action,
        data: group.map(each => each.record),
      })
    }
  },
})
