import { peek, type Scope } from '#client/core'
import { TavrikElementcategories } from '#shared/elements/element-categories'
import type { DetailsState } from './details-state'

/** Files that are pasted or dropped join the first field for files; where there is none yet, one is made. */
export const makeUpload =
  (scope: Scope, { list$, listEntry$ }: DetailsState) =>
  async (files: readonly File[]): Promise<void> => {
    const list = peek(list$)
    const { uuid } = await scope
      .service('ListElementGenerator')
      .getOrCreateFileElementForList({ list, elementcategories: TavrikElementcategories })
    await scope.service('TavrikFileUploadService').uploadFilesForEntry({
      listId: list.id,
      elementUUID: uuid,
      entryUUID: peek(listEntry$).uuid,
      files: files as never,
    })
  }
