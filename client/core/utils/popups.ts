/** Windows beside the page, for signing in and choosing elsewhere. */
import { text } from '../text/texts'

/** Over the middle of this window. Without an answer the browser has blocked it, and people were told. */
export function openPopupCenter(url: string, name: string, width: number, height: number): Window | undefined {
  const left = screenX + (innerWidth - width) / 2
  const top = screenY + (innerHeight - height) / 2
  const popup = open(url, name, `width=${width}, height=${height}, top=${top}, left=${left}`)
  if (!popup) {
    alert(text('PLEASE_UNBLOCK_POPUPS'))
    return undefined
  }
  // The phone app opens the system's browser and answers with something that is no window.
  if (typeof popup.focus !== 'function') return undefined
  popup.focus()
  return popup
}

interface PostMessagePopup {
  url: string
  name: string
  width: number
  height: number
  /** The only one from which an answer is taken. */
  origin: string
}

/** Resolves with what the popup posts to this page, and closes it. */
export function openPostMessagePopup({ url, name, width, height, origin }: PostMessagePopup): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const hear = (message: MessageEvent) => {
      if (!popup || message.source !== popup) return
      finish()
      popup.close()
      if (message.origin === origin) resolve(message.data)
      else reject(new Error('Event origin did not match'))
    }
    const lookAfter = () => {
      if (popup && !popup.closed) return
      finish()
      reject(new Error('Popup has been closed.'))
    }
    const finish = () => {
      removeEventListener('message', hear)
      clearInterval(watch)
    }
    addEventListener('message', hear)
    const popup = openPopupCenter(url, name, width, height)
    const watch = setInterval(lookAfter, 1000)
  })
}
