import type { Blocks } from './building-blocks'

const makeWebhookAccessors = ({ makeCommands }: Blocks) => {
  const commands = makeCommands(
    'getWebhooksForList',
    'createThirdPartyWebhook',
    'getThirdPartyWebhook',
    'deleteThirdPartyWebhook',
  )
  return {
    createThirdPartyWebhook: commands.createThirdPartyWebhook,
    getWebhooksForList: (listId: number) => commands.getWebhooksForList({ listId }),
    getThirdPartyWebhook: (webhookId: number) => commands.getThirdPartyWebhook({ webhookId }),
    deleteThirdPartyWebhook: (webhookId: number) => commands.deleteThirdPartyWebhook({ webhookId }),
  }
}
export default makeWebhookAccessors

declare module '#client/store' {
  interface AccessorAreas {
    webhooks: ReturnType<typeof makeWebhookAccessors>
  }
}
