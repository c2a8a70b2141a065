/**
 * The files of a gallery, page by page.
 * Always true: what is shown answers the latest question. An older answer that comes late is dropped.
 */
import { uniqBy } from 'es-toolkit'
import { load, type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { FileOrder, FoundFiles, StoredFile } from '#contract/files'
import type { TavrikError } from '#shared/errors/errors'

export interface FilesQuestion {
  workspaceIds: readonly number[]
  listIds: readonly number[]
  orderBy: readonly FileOrder[]
  searchQuery: string
}
export type FilesState = { at: 'loading' } | { at: 'loaded' } | { at: 'failed'; error: TavrikError }

const pageLength = 1000
const none: FoundFiles = { files: [], total: 0 }

export function openLoadedFiles(scope: Scope, question$: Observable<FilesQuestion>) {
  const store = scope.service('TavrikStore')
  const found$ = ObservableValue<FoundFiles>(none)
  let latest = 0
  let isLoadingMore = false

  const ask = ({ searchQuery, ...question }: FilesQuestion, skip: number, limit: number): Promise<FoundFiles> =>
    question.workspaceIds.length || question.listIds.length
      ? store.globalFiles().load({ ...question, skip, limit, ...(searchQuery && { searchQuery }) } as never)
      : Promise.resolve(none)

  // What is shown stays until the next answer is there.
  const { state$, reload } = load(scope, async () => {
    const own = ++latest
    isLoadingMore = false
    const found = await ask(peek(question$), 0, pageLength)
    if (own === latest && !scope.isEnded) found$.setValue(found)
  })
  async function loadMore(needed: number): Promise<void> {
    const { files, total } = peek(found$)
    if (isLoadingMore || files.length >= total || files.length >= needed) return
    const own = latest
    isLoadingMore = true
    try {
      const next = await ask(peek(question$), files.length, Math.max(needed - files.length, pageLength))
      if (own !== latest || scope.isEnded) return
      // What others upload meanwhile pushes files into this page that are here already.
      const all = uniqBy([...peek(found$).files, ...next.files], ({ id }) => id)
      found$.setValue({ files: all, total: next.files.length ? next.total : all.length })
    } catch (error) {
      if (own === latest) console.warn('More files could not be loaded', error)
    } finally {
      if (own === latest) isLoadingMore = false
    }
  }
  scope.own(question$.onChange(() => void reload()))

  return {
    found$: found$.readOnly(),
    state$: state$ as Observable<FilesState>,
    reload,
    loadMore,
    remove({ id }: StoredFile) {
      const { files, total } = peek(found$)
      const left = files.filter(file => file.id !== id)
      if (left.length < files.length) found$.setValue({ files: left, total: total - 1 })
    },
  }
}
