/** The picture of an entry card: the newest one in its first field for files. */
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import { mimetypeIs } from '#shared/files/mimetypes'

export type Cover = { state: 'none' | 'loading' | 'failed' } | { state: 'loaded'; src: string }

/** In pixels. As wide as a card needs it. */
const coverHeight = 300

export const findFilesElement = (listElements: readonly ListElement[]): ListElement | undefined =>
  listElements.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Files.id)

export function findCoverFile(entry: ListEntry, listElements: readonly ListElement[]): StoredFile | undefined {
  const element = findFilesElement(listElements)
  const files = (element && (entry[`${element.uuid}_filesData`] as StoredFile[] | null | undefined)) ?? []
  return files.findLast(({ mimetype, provider }) => !provider && mimetypeIs.image(mimetype))
}

/** An answer that a newer picture has overtaken is dropped. */
export function followCover(scope: Scope, file$: Observable<StoredFile | undefined>) {
  const cover$ = ObservableValue<Cover>({ state: 'none' })
  const fileId$ = scope.ComputedObservableValue(() => file$.getValue()?.id)
  let latest = 0

  async function load(): Promise<void> {
    const own = ++latest
    const fileId = peek(fileId$)
    cover$.setValue({ state: fileId === undefined ? 'none' : 'loading' })
    if (fileId === undefined) return
    const address = scope.service('TavrikUrlService').fileUrl({ fileId, relative: true })
    const cover = await scope
      .service('TavrikUiSrcPool')
      .load({ src: `${address}/convert?h=${coverHeight}`, cacheResult: true })
      .then(
        (src): Cover => ({ state: 'loaded', src }),
        // What the server can't read as a picture will never be one.
        (error): Cover => ({
          state: TavrikError.from(error).key === 'FILEPROCESSING_RESIZE_ERROR' ? 'none' : 'failed',
        }),
      )
    if (own === latest && !scope.isEnded) cover$.setValue(cover)
  }
  scope.own(fileId$.stream(() => void load()))
  return { cover$: cover$.readOnly(), retry: load }
}
