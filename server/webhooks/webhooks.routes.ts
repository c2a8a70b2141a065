import { getId } from '../lists/records'
import { listTarget, requireRight } from '../rights/rights'
import { defineRoutes } from '../routes'
import { addWebhook, getOwnWebhook, removeWebhook, showWebhook, webhooks } from './records'

export default defineRoutes({
  'GET lists/:listAllId/webhooks'(call) {
    const listId = getId(call.database, 'lists', call.path.listAllId)
    requireRight(call, listTarget(listId), 'getWebhooksForList')
    return webhooks.findAll(call.database, 'listId = ? ORDER BY id', listId).map(webhook => showWebhook(call, webhook))
  },
  'POST webhooks': call =>
    call.write(({ now }) => ({ result: showWebhook(call, addWebhook({ ...call, now }, call.user.id, call.body)) })),
  'GET webhooks/:webhookId': call => showWebhook(call, getOwnWebhook(call, call.path.webhookId)),
  'DELETE webhooks/:webhookId': call =>
    call.write(() => ({ result: removeWebhook(call.database, getOwnWebhook(call, call.path.webhookId).id) })),
})
