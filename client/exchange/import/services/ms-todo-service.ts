/** `MSTodoService`: lists from Microsoft To Do. Nothing of the connection is kept: each import asks for it anew. */
import { type Needs, text } from '#client/core'
import { openGrantWindow } from '#client/dialogs'
import type { AllId } from '#contract/define'
import type { MSTodoGroup } from '#contract/list-exchange'
import type { List, Workspace } from '#contract/lists'

export type MSTodoFolder = MSTodoGroup['folders'][number]
type ChosenFolder = MSTodoFolder & { uuid: string }
interface ImportOptions {
  token: string
  includeCompletedTasks: boolean
}

export const msTodoNeeds = [
  'HttpService',
  'ListModelService',
  'TavrikStore',
  'TavrikConfirmService',
  'TavrikUrlService',
  'ToastService',
  'showSpinnerForListImport',
] as const

export function makeMSTodoService(needed: Needs<(typeof msTodoNeeds)[number]>) {
  const { HttpService, ListModelService, TavrikStore, TavrikUrlService, ToastService } = needed

  async function orTell<T>(connecting: () => Promise<T>): Promise<T> {
    try {
      return await connecting()
    } catch (error) {
      ToastService.create({ type: 'error', title: text('MS_TODO_IMPORT.CONNECTING_FAILED'), showOkayButton: true })
      throw error
    }
  }
  const path = '/api/v1/users/me/oauth/mstodo'
  /** During development the page has a port of its own, from which it also reaches the server. */
  const findAddress = () =>
    location.hostname.endsWith('localhost')
      ? `${location.protocol}//localhost:${location.port}${path}`
      : TavrikUrlService.getAbsolutePath(path)

  function followImport(folders: readonly ChosenFolder[]): void {
    void TavrikStore.syncWorkspacesWithListsAndDocuments()
    needed.showSpinnerForListImport({ title: 'Microsoft To Do', uuidsToWaitFor: folders.map(({ uuid }) => uuid) })
  }

  return {
    getAccessToken: () =>
      orTell(async () => {
        const url = findAddress()
        const token = await openGrantWindow(needed.TavrikConfirmService, 'Microsoft To Do', {
          url,
          name: 'mstodo',
          origin: new URL(url).origin,
        })
        if (typeof token !== 'string' || !token) throw new Error('Token was empty')
        return token
      }),
    getImportData: ({ token }: { token: string }): Promise<MSTodoGroup[]> =>
      orTell(() => HttpService.ask('GET imports/mstodo/data', { token })),
    async importFolders({
      workspaceShortId,
      ...options
    }: ImportOptions & { workspaceShortId: AllId; folders: ChosenFolder[] }): Promise<List[]> {
      const lists = await ListModelService.importMSTodoFolders(workspaceShortId, options)
      followImport(options.folders)
      return lists
    },
    /** Each becomes a workspace. */
    async importGroups(
      options: ImportOptions & { groups: { name: string; uuid: string; folders: ChosenFolder[] }[] },
    ): Promise<Workspace[]> {
      const workspaces = await ListModelService.importMSTodoGroups(options)
      followImport(options.groups.flatMap(({ folders }) => folders))
      return workspaces
    },
  }
}

export interface MSTodoService extends ReturnType<typeof makeMSTodoService> {}
declare module '#client/core' {
  interface Services {
    MSTodoService: MSTodoService
  }
}
