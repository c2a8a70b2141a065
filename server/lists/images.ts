/** The picture that stands for a list or workspace, and the wide one above it. */
import type { List, Workspace } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { hasGivenUp } from '../files/holds'
import { receiveFile } from '../files/receive'
import { listTarget, type ReadContext, requireRight, type WriteContext, workspaceTarget } from '../rights/rights'
import type { AnyCall } from '../routes'
import { changeList, changeWorkspace, type ListChange } from './changing'
import { getRecord } from './records'

export type ImageKey = 'imageId' | 'coverImageId'

interface Pictured<T> {
  table: 'lists' | 'workspaces'
  /** The record, for whoever may change it. */
  get(from: ReadContext, id: number): T
  change(writing: WriteContext, id: number, values: Partial<Record<ImageKey, number | null>>): ListChange<T>
}

function imagesOf<T extends List | Workspace>({ table, get, change }: Pictured<T>) {
  function set(writing: WriteContext, id: number, key: ImageKey, fileId: number | null): ListChange<T> {
    const record = get(writing, id)
    return fileId && record[key] === fileId ? { result: record, changes: [] } : change(writing, id, { [key]: fileId })
  }

  return {
    remove: (writing: WriteContext, id: number, key: ImageKey) => set(writing, id, key, null),
    async receive(call: AnyCall, id: number, key: ImageKey): Promise<Response> {
      get(call, id)
      const file = await receiveFile(call, { mustBePicture: true })
      // It arrived before, and another one has taken its place since.
      if (hasGivenUp(call.database, { holder: table, holderId: id, part: key }, file.id))
        return Response.json(get(call, id))
      return Response.json(await call.write(({ now }) => set({ ...call, now }, id, key, file.id)))
    },
  }
}

export const listImages = imagesOf<List>({
  table: 'lists',
  get(from, id) {
    requireRight(from, listTarget(id), neededRights.UPLOAD_LIST_IMAGE)
    return getRecord(from.database, 'lists', id)
  },
  change: changeList,
})

export const workspaceImages = imagesOf<Workspace>({
  table: 'workspaces',
  get(from, id) {
    requireRight(from, workspaceTarget(id), neededRights.UPLOAD_WORKSPACE_IMAGE)
    return getRecord(from.database, 'workspaces', id)
  },
  change: changeWorkspace,
})
