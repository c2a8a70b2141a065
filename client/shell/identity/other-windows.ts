/**
 * `OtherWindowsService`: windows of one browser share their user. What stands in an open field of another window could
 * not be saved any more once this one has signed out, so they are asked for it before.
 */
import { delay } from 'es-toolkit'
import type { Needs } from '#client/core'
import { hasUnsavedText } from '../updates/unsaved-text'
import { keepTyped } from './keep-typed'

export interface OtherWindowsService {
  /** Settles when what was typed there is in the queue. */
  saveTyped(): Promise<unknown>
}

declare module '#client/core' {
  interface Services {
    OtherWindowsService: OtherWindowsService
  }
}

type Message = 'save' | 'saving' | 'saved'
/** In milliseconds. A window that has something to save says so at once. */
const longestReply = 200

export function makeOtherWindows({ TavrikStore }: Needs<'TavrikStore'>): OtherWindowsService {
  const windows = new BroadcastChannel('tavrik-sign-out')
  const say = (message: Message) => windows.postMessage(message)
  let saving = 0
  let onSaved = () => {}

  windows.onmessage = async ({ data }: MessageEvent<Message>) => {
    if (data === 'saving') saving++
    else if (data === 'saved') {
      if (--saving === 0) onSaved()
    } else if (hasUnsavedText()) {
      say('saving')
      await keepTyped(TavrikStore)
      say('saved')
    }
  }

  return {
    async saveTyped() {
      saving = 0
      const areAllSaved = new Promise<void>(resolve => {
        onSaved = resolve
      })
      say('save')
      await Promise.race([areAllSaved, delay(longestReply)])
      // A window that the browser has put to sleep never ends what it began.
      if (saving > 0) await Promise.race([areAllSaved, delay(10 * longestReply)])
    },
  }
}
