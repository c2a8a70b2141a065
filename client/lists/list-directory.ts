/** Finds lists by what their addresses say, and knows in which workspaces they lie. What was found stays readable without a connection. */
import { type Needs, peek } from '#client/core'
import type { AllId } from '#contract/define'
import { hasAllId, type List, type Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors'

export interface ListDirectory {
  /** All that this person can see, each with its lists. */
  loadWorkspaces(): Promise<readonly Workspace[]>
  findList(allId: AllId): Promise<{ list: List; workspace: Workspace | undefined }>
}

declare module '#client/core' {
  interface Services {
    ListDirectory: ListDirectory
  }
}

const storageKey = 'tavrik-workspaces-with-lists'
/** In milliseconds. */
const sameQuestion = 500

export function makeListDirectory({
  HttpService,
  LocalStorageService,
  TavrikStore,
}: Needs<'HttpService' | 'LocalStorageService' | 'TavrikStore'>): ListDirectory {
  async function load(): Promise<readonly Workspace[]> {
    try {
      const workspaces = await HttpService.ask('GET users/me/workspacesWithLists')
      LocalStorageService.setItem(storageKey, JSON.stringify(workspaces))
      return workspaces
    } catch (error) {
      const known = LocalStorageService.getItem(storageKey)
      if (known && (!peek(TavrikStore.isOnline$) || TavrikError.from(error).key === 'NOT_AVAILABLE_OFFLINE')) return JSON.parse(known)
      throw error
    }
  }
  /** A list's address is looked at twice on the way to its screen: one answer serves both. */
  let recent: { at: number; answer: Promise<readonly Workspace[]> } | undefined
  function loadWorkspaces(): Promise<readonly Workspace[]> {
    if (!recent || performance.now() - recent.at > sameQuestion) recent = { at: performance.now(), answer: load() }
    return recent.answer
  }
  return {
    loadWorkspaces: load,
    async findList(allId) {
      for (const workspace of await loadWorkspaces()) {
        const list = workspace.lists?.find(list => hasAllId(list, allId))
        if (list) return { list, workspace }
      }
      // Open to everybody, but not one of this person's own.
      return { list: await HttpService.ask('GET lists/:listAllId', { listAllId: allId }), workspace: undefined }
    },
  }
}
