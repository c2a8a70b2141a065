import { defineElements } from '#client/shell'

const chatElements = defineElements({
  'tavrik-chat': () => import('./chat-page').then(file => file.ChatPage),
  'tavrik-chats-button': () => import('./chats-button').then(file => file.ChatsButton),
  'tavrik-list-chat-button': () => import('./chats-button').then(file => file.ListChatButton),
  'tavrik-docked-chats': () => import('./docked-chats').then(file => file.DockedChats),
})
export default chatElements

declare module '#client/shell' {
  interface Elements extends ChatElements {}
}
type ChatElements = typeof chatElements
