/** `WunderlistService`: hands the lists of an export file to the server. */
import type { Needs } from '#client/core'
import type { AllId } from '#contract/define'
import type { List } from '#contract/lists'

/** As it stands in the file. What is not named here goes along as it is. */
export interface WunderlistList {
  id: number | string
  /** Under which it is imported, however often that is tried. */
  uuid?: string
  title: string
  directoryPath?: string
  folder?: { directoryPath: string; title: string } | null
  tasks: { completed?: boolean }[]
}

export const wunderlistNeeds = ['ListModelService', 'showSpinnerForListImport'] as const

export function makeWunderlistService(needed: Needs<(typeof wunderlistNeeds)[number]>) {
  const { ListModelService, showSpinnerForListImport } = needed
  async function follow(imported: Promise<{ lists: readonly List[] }>): Promise<void> {
    const { lists } = await imported
    showSpinnerForListImport({ title: 'Wunderlist', uuidsToWaitFor: lists.map(({ uuid }) => uuid) })
  }
  return {
    importLists: ({ workspaceAllId, wunderlistData }: { workspaceAllId: AllId; wunderlistData: WunderlistList[] }) =>
      follow(ListModelService.importWunderlistLists(workspaceAllId, { wunderlistData })),
    /** Into a new workspace for each of their folders. */
    importFolders: ({ wunderlistData }: { wunderlistData: WunderlistList[] }) =>
      follow(ListModelService.importWunderlistFolders({ wunderlistData })),
  }
}

export interface WunderlistService extends ReturnType<typeof makeWunderlistService> {}
declare module '#client/core' {
  interface Services {
    WunderlistService: WunderlistService
  }
}
