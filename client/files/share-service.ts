/** `TavrikShareService`: hands a link to the sheet of the device or the browser. Where there is none, it is copied. */
import { copyToClipboardWithToast, isCancel, type Needs } from '#client/core'

export interface ShareService {
  shareLink(given: { link: string; text?: string }): Promise<void>
}

declare module '#client/core' {
  interface Services {
    TavrikShareService: ShareService
  }
}

export function makeShareService({ DeviceShell, ToastService }: Needs<'DeviceShell' | 'ToastService'>): ShareService {
  return {
    async shareLink({ link, text }) {
      if (DeviceShell?.share) return DeviceShell.share({ subject: text, message: link })
      try {
        // On a computer the sheet of the system takes more steps than pasting a link.
        if (typeof navigator.share === 'function' && matchMedia('(pointer: coarse)').matches)
          return await navigator.share({ title: text, url: link })
      } catch (error) {
        if (isCancel(error)) return
      }
      await copyToClipboardWithToast(link, ToastService)
    },
  }
}
