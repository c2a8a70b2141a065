/**
 * The folded windows of chats stand below the screen, and come last of all. Their room is kept from the start, as it was
 * the last time: else what people are about to press would move away from under the pointer.
 */
import { peek, type Scope } from '#client/core'

const show = (hasRoom: boolean) => document.body.classList.toggle('tavrik-docked-chats-are-visible', hasRoom)
const openNote = (scope: Scope) => scope.PersistedObservableValue({ key: 'tavrik-room-for-docked-chats', value: false })

export const keepRoomForChats = (scope: Scope): unknown => show(peek(openNote(scope)))

/** For whoever shows the windows, and so knows whether there are any. */
export function makeRoomForChats(scope: Scope): (hasRoom: boolean) => void {
  const note$ = openNote(scope)
  return hasRoom => {
    show(hasRoom)
    note$.setValue(hasRoom)
  }
}
