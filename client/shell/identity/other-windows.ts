/**
 * `OtherWindowsService`: windows of one browser share their user. What stands in an open field of another window could
 * not be saved any more once this one has signed out, so they are asked for it before.
 */
import { delay } from 'es-toolkit'
import type { Needs } from '#client/core'
import { canReload } from '../updates/unsaved-text'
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

type Message = 'save' | 'saving' | 'saved' | 'nothing'
/** In milliseconds. A window that has something to save says so at once, unless it is busy. */
const maxReplyMs = 200
/** In milliseconds. A window that the browser has put to sleep never answers. */
const maxSilenceMs = 5000
/** In milliseconds. One that has answered is awake, and only slow. */
const maxSavingMs = 30_000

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
  let ready = 0
  let onReady = () => {}

  windows.onmessage = async ({ data }: MessageEvent<Message>) => {
    if (data === 'saving') saving++
    else if (data === 'saved' || data === 'nothing') {
      if (data === 'saved') saving--
      ready++
      onReady()
    } else if (canReload()) say('nothing')
    else {
      say('saving')
      await keepTyped(TavrikStore)
      say('saved')
    }
  }

  return {
    async saveTyped() {
      const others = await countOthers()
      saving = 0
      ready = 0
      /** Resolves at the latest after that time. */
      async function waitUntil(isDone: () => boolean, longest: number): Promise<void> {
        const done = new Promise<void>(resolve => {
          onReady = () => isDone() && resolve()
        })
        await Promise.race([done, delay(longest)])
      }
      const isSaved = () => saving <= 0
      const areAllReady = () => isSaved() && ready >= others
      say('save')
      await waitUntil(areAllReady, maxReplyMs)
      if (!areAllReady()) await waitUntil(areAllReady, maxSilenceMs)
      if (!isSaved()) await waitUntil(isSaved, maxSavingMs)
    },
  }
}
