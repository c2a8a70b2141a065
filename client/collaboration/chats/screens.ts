/** Comes with the first of them: the names of what each one needs would grow in the page's first script. */
import { loadSanitizer } from '#client/core'

/** Else messages would stand there empty at first, and then push each other away. */
const withSanitizer = async <T>(loading: Promise<T>): Promise<T> => (await Promise.all([loading, loadSanitizer()]))[0]
export const screens = {
  ChatPage: () => withSanitizer(import('./chat-page').then(file => file.ChatPage)),
  ChatView: () => withSanitizer(import('./chat-view').then(file => file.ChatView)),
  DockedChats: () => import('./docked-chats').then(file => file.DockedChats),
}
