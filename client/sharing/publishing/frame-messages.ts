/**
 * What the preview of a published list and the page around it say to each other: which parts to leave out, and under
 * which address strangers see the list as it stands there. Both check from where a message comes.
 */
interface Messages {
  'UiVisibilityService.setHiddenUiElements': { hiddenUiElements: readonly string[] }
  'PublishListPreviewDialog.setUrl': { url: string }
}
type Name = keyof Messages

const mark = 'tavrikCrossDomainWorkaround'

export const post = <N extends Name>(to: Window, origin: string, fn: N, values: Messages[N]): void =>
  to.postMessage({ [mark]: true, fn, ...values }, origin)

/** Nothing for everything else that pages and extensions send each other. */
export function read<N extends Name>({ data, origin }: MessageEvent, from: string, fn: N): Partial<Messages[N]> | null {
  return origin === from && data?.[mark] === true && data.fn === fn ? data : null
}
