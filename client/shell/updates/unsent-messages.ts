/** Messages that are written in this tab. It keeps them until they are sent, also while other chats are on the screen. */
const beginOfKeys = (userId: number | undefined) => `tavrik-user-${userId ?? 'guest'}--`
const endOfKeys = '--message'

/** In the storage of the tab. Two windows of one browser may write in the same chat: each keeps its own text. */
export const keyOfUnsentMessage = (userId: number | undefined, chat: string) => beginOfKeys(userId) + chat + endOfKeys

export const readUnsentMessages = (userId: number | undefined): string[] =>
  Object.entries(sessionStorage)
    .filter(([key]) => key.startsWith(beginOfKeys(userId)) && key.endsWith(endOfKeys))
    .map(([, message]) => String(message).trim())
    .filter(Boolean)
