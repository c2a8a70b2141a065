/** Copying text, also where the browser keeps its clipboard for secure pages. */
import { text as write } from '../text/texts'

export async function copyToClipboard(text: string): Promise<void> {
  if (text === '') throw new Error('The text to copy was empty')
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    // Missing on plain http, refused in phone apps.
    if (!copyBySelection(text)) throw new Error('Copy to clipboard failed')
  }
}

/** What this asks of `ToastService`. */
interface Toasts {
  create(toast: { type: 'success' | 'error'; message: string; timeout?: number; showOkayButton?: boolean }): unknown
}

/** Tells people how it went, and never fails: the answer says whether the text is in the clipboard. */
export async function copyToClipboardWithToast(text: string, ToastService: Toasts): Promise<boolean> {
  try {
    await copyToClipboard(text)
  } catch {
    ToastService.create({ type: 'error', message: write('COPY_TO_CLIPBOARD_FAILED'), showOkayButton: true })
    return false
  }
  ToastService.create({ type: 'success', message: write('COPY_TO_CLIPBOARD_SUCCESS'), timeout: 2500 })
  return true
}

function copyBySelection(text: string): boolean {
  const focused = document.activeElement
  const field = document.createElement('textarea')
  field.value = text
  Object.assign(field.style, { position: 'fixed', inset: '0 auto auto 0', opacity: 0 })
  // An open dialog would not let the focus out.
  const place = focused?.closest('dialog, [role=dialog]') ?? document.body
  place.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  return isCopied
}
