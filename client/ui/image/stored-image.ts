import type { Observable, Scope } from '#client/core'

/**
 * The address under which a stored picture can be shown, scaled to so many pixels of the page. There is none while it
 * loads, or when it fails.
 */
export function storedImage(
  scope: Scope,
  fileId$: Observable<number | null | undefined>,
  width: number,
  height = width,
): Observable<string | undefined> {
  const load = (fileId: number) => {
    const [w, h] = [width, height].map(size => Math.round(size * devicePixelRatio))
    const src = `${scope.service('TavrikUrlService').fileUrl({ fileId, relative: true })}/convert?w=${w}&h=${h}`
    return scope.service('TavrikUiSrcPool').load({ src, priority: 1, cacheResult: true })
  }
  return scope.AsyncComputedObservableValue(
    [fileId$],
    fileId => (fileId ? load(fileId) : undefined),
    undefined as string | undefined,
  )
}
