import { module } from '#client/core'
import type texts from '#localization/en/chats.json'
import { makeChatInputLogic } from '../composer/composer-state'
import { makeMeetingService, meetingNeeds } from '../meetings/meeting-service'
import { chatServiceNeeds, makeChatService } from './chat-service'
import { makeDockedChatsService } from './docked-chats-service'
import { makeOpenChatService, openChatNeeds } from './open-chat-service'
import { addressNeeds, followAddresses } from './open-from-address'

export default module('tavrik.chats', {
  requires: [
    'mobrin.utils',
    'tavrik.routes',
    'mobrin.list',
    'tavrik.organizations',
    'tavrik.access',
    'tavrik.notifications',
    'tavrik.ui',
  ],
})
  .factory('ChatService', chatServiceNeeds, makeChatService)
  .factory('ChatInputLogic', ['ChatService'], makeChatInputLogic)
  .factory('DockedChatsService', ['ChatService', 'appConfig'], makeDockedChatsService)
  .factory('TavrikMeetingService', meetingNeeds, makeMeetingService)
  .factory('OpenChatService', openChatNeeds, makeOpenChatService)
  .run(['ChatService', 'appConfig'], ({ ChatService, appConfig }) => {
    if (appConfig.get('supportsChats')) ChatService.init()
  })
  .run(addressNeeds, followAddresses)

declare module '#client/core' {
  interface Texts extends ChatTexts {}
}
type ChatTexts = typeof texts
