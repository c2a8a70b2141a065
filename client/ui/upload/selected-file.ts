import type { FileLink } from '#contract/file-links'

export type { FileLink }
export type SelectedFile = File | FileLink

export const isFileLink = (file: SelectedFile): file is FileLink => 'fileUrl' in file
export const isUpload = (file: SelectedFile): file is File => !isFileLink(file)

/** What somebody typed, as a web address. Nothing else may become a link to a file. */
export function webAddressOf(typed: string): string | undefined {
  const hasScheme = /^[a-z][a-z\d+.-]*:(?!\d+(\/|$))/i.test(typed)
  const address = hasScheme ? typed : `https://${typed}`
  const isWhole = /^https?:\/\/[^\s/]+(\/|$)/i.test(address) && URL.canParse(address)
  return isWhole ? address : undefined
}
