import { loadSanitizer } from '#client/core'
import { defineElements } from '#client/shell'

/** Else messages would stand there empty at first, and then push each other away. */
const withSanitizer = async <T>(loading: Promise<T>): Promise<T> => (await Promise.all([loading, loadSanitizer()]))[0]

const chatElements = defineElements({
  'tavrik-chat': () => withSanitizer(import('./chat-page').then(file => file.ChatPage)),
  'tavrik-chat-view': () => withSanitizer(import('./chat-view').then(file => file.ChatView)),
  'tavrik-chats-button': () => import('./chats-button').then(file => file.ChatsButton),
  'tavrik-list-chat-button': () => import('./chats-button').then(file => file.ListChatButton),
  'tavrik-docked-chats': () => withSanitizer(import('./docked-chats').then(file => file.DockedChats)),
})
export default chatElements

declare module '#client/shell' {
  interface Elements extends ChatElements {}
}
type ChatElements = typeof chatElements
