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
/** In milliseconds. A window that has something to save says so at once, unless it is busy. */
const longestReply = 200
/** In milliseconds. A window that the browser has put to sleep never ends what it began. */
const longestSaving = 5000

/** Each window holds it while it is open, so that one which is slow to answer is known. */
const windowLock = 'tavrik-window'

/** None where the browser has no locks. */
async function countOthers(): Promise<number> {
  const { held = [] } = (await navigator.locks?.query().catch(() => undefined)) ?? {}
  return Math.max(0, held.filter(({ name }) => name === windowLock).length - 1)
}

export function makeOtherWindows({ TavrikStore }: Needs<'TavrikStore'>): OtherWindowsService {
  const windows = new BroadcastChannel('tavrik-sign-out')
  const say = (message: Message) => windows.postMessage(message)
  navigator.locks?.request(windowLock, { mode: 'shared' }, () => new Promise<never>(() => {})).catch(() => {})
  let saving = 0
  let saved = 0
  let onSaved = () => {}

  windows.onmessage = async ({ data }: MessageEvent<Message>) => {
    if (data === 'saving') saving++
    else if (data === 'saved') {
      saved++
      onSaved()
    } else {
      if (hasUnsavedText()) {
        say('saving')
        await keepTyped(TavrikStore)
      }
      say('saved')
    }
  }

  return {
    async saveTyped() {
      const others = await countOthers()
      saving = 0
      saved = 0
      const isSaved = () => saved >= Math.max(others, saving)
      const areAllSaved = new Promise<void>(resolve => {
        onSaved = () => isSaved() && resolve()
      })
      say('save')
      await Promise.race([areAllSaved, delay(longestReply)])
      if (!isSaved()) await Promise.race([areAllSaved, delay(longestSaving)])
    },
  }
}
