import type { StoredFile } from '#contract/files'
import { typeNameOf } from '#shared/entries/rules'
import { type Data, defineLoaders } from '../interfaces'

/** Entries hold the records of their files. */
function findInEntries(data: Data, listId: number, id: number): StoredFile | undefined {
  const fields = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {}).filter(
    element => typeNameOf(element) === 'Files',
  )
  for (const key of fields.map(({ uuid }) => `${uuid}_filesData` as const)) {
    for (const entry of data.get('LIST_ENTRIES', { listId })?.values() ?? []) {
      const file = (entry[key] as StoredFile[] | null | undefined)?.find(
        each => each.id === id && each.listId === listId,
      )
      if (file) return file
    }
  }
  return undefined
}

export default defineLoaders(({ inMemoryDb, optimisticState, tavrikFetch }) => ({
  LIST_FILE: {
    async load({ listId, id }) {
      await optimisticState.initialLoad
      await inMemoryDb.ensureListStateIsLoaded({ listId })
      return (
        findInEntries(optimisticState.getData(), listId, id) ??
        tavrikFetch('GET lists/:listAllId/files/:fileAllId/model', { listAllId: listId, fileAllId: id })
      )
    },
  },
  GLOBAL_FILES: { load: (_, query) => tavrikFetch('POST users/me/files', query ?? {}) },
}))
