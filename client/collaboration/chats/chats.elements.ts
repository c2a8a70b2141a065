import { defineElements } from '#client/shell'

const chatElements = defineElements({
  'tavrik-chat': () => import('./screens').then(file => file.screens.ChatPage()),
  'tavrik-chat-view': () => import('./screens').then(file => file.screens.ChatView()),
  'tavrik-chats-button': () => import('./chats-button').then(file => file.ChatsButton),
  'tavrik-list-chat-button': () => import('./chats-button').then(file => file.ListChatButton),
  'tavrik-docked-chats': () => import('./screens').then(file => file.screens.DockedChats()),
})
export default chatElements

declare module '#client/shell' {
  interface Elements extends ChatElements {}
}
type ChatElements = typeof chatElements
