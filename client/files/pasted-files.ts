/** Tells of files that people paste into the page. The page's own paste stays as it is while nobody asks. */
import { ClipboardService, TavrikChangeCallbackMixin } from '#client/core'

export const shouldPastedFilesBeIgnored = (clipboardData: DataTransfer): boolean =>
  ClipboardService.areFilesBesideText({ clipboardData })
export const shouldPastedTextBeIgnored = (clipboardData: DataTransfer): boolean =>
  clipboardData.files.length > 0 && !shouldPastedFilesBeIgnored(clipboardData)

export function makePastedFiles() {
  const pasted = TavrikChangeCallbackMixin<File[]>({
    onFirstSubscription: () => document.addEventListener('paste', takePaste),
    onLastSubscriptionRemoved: () => document.removeEventListener('paste', takePaste),
  })
  function takePaste(event: ClipboardEvent): void {
    const { clipboardData } = event
    const files = [...(clipboardData?.files ?? [])]
    if (!clipboardData || !files.length || shouldPastedFilesBeIgnored(clipboardData)) return
    event.preventDefault()
    pasted.triggerChange(files)
  }
  return pasted.onChange
}
