import { copyToClipboardWithToast, type Needs, peek, text } from '#client/core'
import { shorten } from '#shared/text/shorten'

interface Gone {
  /** What was open. Absent where its user knows that it goes. */
  name?: string
  /** The whole sentence, where more is known than that it is gone. */
  title?: string
  /** What they were writing there: nobody can open its line any more. */
  words?: string
}

const uniqueKey = 'tavrik-gone'
/** In milliseconds. */
const readingTime = 6000

/**
 * Says that what was open is archived, or no longer shared with this user. With a list go its open task and what was being
 * written there: one notice tells of all, and names what came last.
 */
export function showGoneToast({ ToastService }: Needs<'ToastService'>, { name, words, ...given }: Gone): void {
  const title = given.title ?? (name === undefined ? undefined : text('ROUTES.GONE', { name }))
  const present = peek(ToastService.toasts$).find(toast => toast.uniqueKey === uniqueKey)
  if (!words && present?.message) {
    present.update({ title })
    return
  }
  // Its time would be that of the one before.
  present?.dismiss()
  if (!words) {
    ToastService.create({ title, uniqueKey, timeout: readingTime })
    return
  }
  ToastService.create({
    title: title ?? present?.title,
    message: text('ROUTES.NOT_SENT', { words: shorten(words) }),
    uniqueKey,
    showCustomButton: true,
    customButtonText: text('CONTROLS.COPY_TEXT'),
    onCustomButtonClicked: () => void copyToClipboardWithToast(words, ToastService),
    showDismissButton: true,
    // It holds the only way to these words.
    onClick: false,
  })
}
