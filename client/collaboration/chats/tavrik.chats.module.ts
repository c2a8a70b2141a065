import { module } from '#client/core'
import type texts from '#localization/en/chats.json'
import { makeChatInputLogic } from '../composer/composer-state'
import { chatServiceNeeds, makeChatService } from './chat-service'

export default module('tavrik.chats', { requires: ['tavrik.organizations', 'tavrik.notifications'] })
  .factory('ChatService', chatServiceNeeds, makeChatService)
  .factory('ChatInputLogic', ['ChatService'], makeChatInputLogic)

declare module '#client/core' {
  interface Texts extends ChatTexts {}
}
type ChatTexts = typeof texts
