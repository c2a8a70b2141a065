/** `AsanaService`: the connection with somebody's projects at Asana, and their import. */
import { type Needs, text } from '#client/core'
import { openGrantWindow } from '#client/dialogs'
import type { AllId } from '#contract/define'
import type { List } from '#contract/lists'
import { askOutside } from './ask-outside'

export interface AsanaProject {
  gid: string
  name: string
}
export interface AsanaWorkspace {
  gid: string
  name: string
  /** Those that are not archived. */
  projects: AsanaProject[]
}
interface AsanaOptions {
  token: string
  query?: Record<string, string | boolean>
}

export const asanaNeeds = [
  'AuthenticationService',
  'ListModelService',
  'TavrikConfirmService',
  'TavrikUrlService',
  'ToastService',
  'globals',
  'showSpinnerForListImport',
] as const

export function makeAsanaService(needed: Needs<(typeof asanaNeeds)[number]>) {
  const { AuthenticationService, ListModelService, TavrikUrlService, ToastService, globals } = needed
  const address = `${globals.services.asana?.address ?? ''}/api/1.0/`
  const readToken = async () => (await AuthenticationService.loadConnectors()).asana_token ?? ''

  async function ask<T>(endpoint: string, { token, query = {} }: AsanaOptions): Promise<T> {
    if (!token) throw new Error('The passed token was empty')
    const url = address + endpoint.replace(/^\/+/, '') + TavrikUrlService.stringifyQuery(query)
    return (await askOutside<{ data: T }>(url, token)).data
  }

  async function findValidToken(): Promise<string | undefined> {
    try {
      const token = await readToken()
      await ask('users/me', { token })
      return token
    } catch {
      return undefined
    }
  }

  async function openAsanaPopup(): Promise<string> {
    const token = await openGrantWindow(needed.TavrikConfirmService, 'Asana', {
      url: TavrikUrlService.getAbsolutePath('/api/v1/users/me/oauth/asana'),
      name: 'asana',
      origin: new URL(globals.serverUrl).origin,
    })
    if (typeof token !== 'string' || !token) throw new Error('Token was empty')
    await AuthenticationService.changeConnectors({ asana_token: token })
    return token
  }

  async function getAsanaWorkspaces(): Promise<AsanaWorkspace[]> {
    try {
      const token = (await findValidToken()) ?? (await openAsanaPopup())
      const { workspaces } = await ask<{ workspaces: Omit<AsanaWorkspace, 'projects'>[] }>('users/me', { token })
      const withProjects = workspaces.map(async workspace => ({
        ...workspace,
        projects: await ask<AsanaProject[]>('projects', {
          token,
          query: { workspace: workspace.gid, archived: false },
        }),
      }))
      return (await Promise.all(withProjects)).filter(({ projects }) => projects.length > 0)
    } catch (error) {
      ToastService.create({ type: 'error', title: text('ASANA_IMPORT.CONNECTING_FAILED'), showOkayButton: true })
      throw error
    }
  }

  /** Each is imported under its `uuid`. */
  async function importAsana(
    projects: readonly (Pick<AsanaProject, 'gid'> & { uuid: string })[],
    workspaceShortId: AllId = 'default',
  ): Promise<{ lists: List[] }> {
    const asanaProjects = projects.map(({ gid, uuid }) => ({ gid, uuid }))
    const answer = await ListModelService.importAsana(workspaceShortId, {
      asanaToken: await readToken(),
      asanaProjects,
    })
    needed.showSpinnerForListImport({ title: 'Asana', uuidsToWaitFor: projects.map(({ uuid }) => uuid) })
    return answer
  }

  return {
    checkAsanaToken: async (): Promise<boolean> => (await findValidToken()) !== undefined,
    openAsanaPopup,
    getAsanaWorkspaces,
    importAsana,
  }
}

export interface AsanaService extends ReturnType<typeof makeAsanaService> {}
declare module '#client/core' {
  interface Services {
    AsanaService: AsanaService
  }
}
