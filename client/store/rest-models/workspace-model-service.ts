/** What pages ask about workspaces past the store: one request each, nothing kept, nothing repeated. */
import type { Needs } from '#client/core'
import { checked } from '#contract/check'
import type { AllId, BodyOf } from '#contract/define'
import { workspaceExport } from '#contract/list-exchange'
import { optionalFlag } from '#contract/place-values'
import { createUUID } from '#shared/utils/random'
import type { ParametersOf } from '#shared/utils/validate'
import { fetchExport } from './exports'
import { isUnanswered } from './unanswered'

const allId = { type: ['string', 'number'] } as const
const template = { sourceWorkspaceAllId: allId, targetWorkspaceAllId: allId, cloneEntries: optionalFlag } as const
const exported = { workspaceId: allId, ...workspaceExport } as const

/** By what is copied, and where to: the uuids of copies whose answers got lost. */
const unanswered = new Map<string, string>()

export const makeWorkspaceModelService = ({ HttpService: http }: Needs<'HttpService'>) => ({
  getWorkspacesWithListsForMe: () => http.ask('GET users/me/workspacesWithLists'),
  getWorkspace: (workspaceAllId: AllId) => http.ask('GET workspaces/:workspaceAllId', { workspaceAllId }),
  getListsForWorkspace: (workspaceAllId: AllId) => http.ask('GET workspaces/:workspaceAllId/lists', { workspaceAllId }),
  getDeprecatedListsForWorkspace: (workspaceAllId: AllId) =>
    http.ask('GET workspaces/:workspaceAllId/deprecated-lists', { workspaceAllId }),
  createWorkspaceForMe: (workspace: BodyOf<'POST workspaces'>) => http.ask('POST workspaces', workspace),
  createInviteForWorkspace: (workspaceAllId: AllId, invite: BodyOf<'POST workspaces/:workspaceAllId/invites'>) =>
    http.ask('POST workspaces/:workspaceAllId/invites', invite, { workspaceAllId }),
  removeUserFromWorkspace: (workspaceAllId: AllId, userAllId: AllId) =>
    http.ask('DELETE workspaces/:workspaceAllId/users/:userAllId', { workspaceAllId, userAllId }),
  /** Asks once more where no answer came: the copy may be there all the same, and the server makes one for each uuid. */
  async cloneAllListsOfWorkspaceToExistingWorkspace(given: ParametersOf<typeof template>) {
    const { sourceWorkspaceAllId: workspaceAllId, targetWorkspaceAllId, cloneEntries } = checked(given, template)
    const address = { workspaceAllId, targetWorkspaceAllId }
    const copy = JSON.stringify([address, cloneEntries])
    const uuid = unanswered.get(copy) ?? createUUID()
    const clone = () =>
      http.ask(
        'POST clone/template/source-workspace/:workspaceAllId/target-workspace/:targetWorkspaceAllId',
        { cloneEntries, uuid },
        address,
      )
    unanswered.set(copy, uuid)
    try {
      const copied = await clone().catch(error => (isUnanswered(error) ? clone() : Promise.reject(error)))
      unanswered.delete(copy)
      return copied
    } catch (error) {
      if (!isUnanswered(error)) unanswered.delete(copy)
      throw error
    }
  },
  exportWorkspace(given: ParametersOf<typeof exported>): Promise<unknown> {
    const { workspaceId, ...values } = checked(given, exported)
    return fetchExport(http, 'GET workspaces/:workspaceAllId/export', { workspaceAllId: workspaceId }, values)
  },
})

declare module '#client/core' {
  interface Services {
    WorkspaceModelService: WorkspaceModelService
  }
}
export interface WorkspaceModelService extends ReturnType<typeof makeWorkspaceModelService> {}
