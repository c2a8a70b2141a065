/** What the actions on lists and on workspaces share. */
import { isEqual } from 'es-toolkit'
import { type Based, baseOf } from '#contract/base'
import type { List, Workspace } from '#contract/lists'
import { getTranslateValues } from '#shared/apps/app-rules'
import type { AppType } from '#shared/apps/apps'
import { textEllipsis } from '#shared/formats/entries'
import type { Collaborators, Data, DataStep, ErrorMessage } from '../interfaces'
import { isOutdated } from '../storage/merge'

export interface IdentifiedById {
  identifiers: { id: number }
}

export const heldWorkspaces = (data: Data): readonly Workspace[] => data.get('WORKSPACES_WITH_LISTS', {}) ?? []
export const isListHeld = (data: Data, { identifiers }: IdentifiedById): boolean =>
  Boolean(data.get('LIST', identifiers))
export const isWorkspaceHeld = (data: Data, { identifiers }: IdentifiedById): boolean =>
  Boolean(data.get('WORKSPACE', identifiers))

/**
 * Under its own id, which is not always the action's. What somebody pushed meanwhile may be newer, and a repeat may
 * find nothing.
 */
export function takeList(step: DataStep, list: List | null): void {
  if (!list) return
  const id = list.id
  const held = step.get('LIST', { id })
  const stays = held && (isOutdated(list, held) || isEqual(list, held))
  step.set('LIST', { id }, stays ? held : list)
}
export function takeWorkspace(step: DataStep, workspace: Workspace | null): void {
  if (!workspace) return
  const id = workspace.id
  const held = step.get('WORKSPACE', { id })
  const stays = held && (isOutdated(workspace, held) || isEqual({ ...held, ...workspace }, held))
  step.set('WORKSPACE', { id }, stays ? held : workspace)
}

/**
 * The answer to a change brings nothing back into sight: the person may have given it away with this very change, or
 * look after it for an organization without having a part in it.
 */
export function renewList(step: DataStep, list: List | null): void {
  if (list && step.get('LIST', { id: list.id })) takeList(step, list)
}
export function renewWorkspace(step: DataStep, workspace: Workspace | null): void {
  if (workspace && step.get('WORKSPACE', { id: workspace.id })) takeWorkspace(step, workspace)
}

/** What somebody wanted back in the archive has stayed: others have worked on it since. */
export const isLeftLive = (place: List | Workspace | null, { payload }: { payload: Based }): boolean =>
  Boolean(baseOf(payload).undoes && place && !place.deprecated_at)

export function changeList(step: DataStep, id: number, values: Partial<List>): void {
  const list = step.get('LIST', { id })
  if (list) takeList(step, { ...list, ...values })
}
export function changeWorkspace(step: DataStep, id: number, values: Partial<Workspace>): void {
  const workspace = step.get('WORKSPACE', { id })
  if (workspace) takeWorkspace(step, { ...workspace, ...values })
}

export function makePlaceRules({ settings, command }: Pick<Collaborators, 'settings' | 'command'>) {
  const appType = settings.appType as AppType
  return {
    appType,
    /** The text with the names of what it is about, as far as they are known here. */
    failure(
      data: Data,
      translateId: string,
      { listId, workspaceId }: { listId?: number; workspaceId?: number },
    ): ErrorMessage {
      const list = listId === undefined ? null : data.get('LIST', { id: listId })
      const workspace = workspaceId === undefined ? null : data.get('WORKSPACE', { id: workspaceId })
      return {
        translateId,
        translateValues: {
          list: textEllipsis,
          workspace: textEllipsis,
          ...getTranslateValues({ appType, list, workspace }),
        },
      }
    },
    /**
     * For a change that brings more than its answer holds, such as lists and accesses: whoever goes on at once finds
     * them.
     */
    async withAllItBrings<T>(asked: Promise<T>): Promise<T> {
      const answer = await asked
      // The change is made all the same, and the server's prompt asks for the rest once more.
      await command('syncAllUserResources', undefined).catch(() => null)
      return answer
    },
  }
}

export const uploadFailure = (_: Data, { payload }: { payload: { file: object } }): ErrorMessage => ({
  translateId: 'STORE.ERROR_MESSAGES.UPLOAD_FILE_FAILED',
  translateValues: { file: (payload.file as File).name },
})
/** Under a uuid a file is stored once, however often it is sent. */
export const formOf = ({ payload, uuid }: { payload: { uuid?: string; file: object }; uuid: string }) => ({
  uuid: payload.uuid ?? uuid,
  file: payload.file as File,
})
