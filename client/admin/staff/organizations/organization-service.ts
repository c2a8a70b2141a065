/** `AdminOrganizationService`: organizations, people and workspaces of the whole platform. What it changes it also says. */
import { type Needs, ObservableValue, peek } from '#client/core'
import { describeError } from '#client/shell'
import type { QueryOf } from '#contract/define'
import type { StaffOrganization, StaffUser, StaffWorkspace } from '#contract/staff'
import { TavrikError } from '#shared/errors/errors'

interface OrganizationPage {
  total: number
  organizations: StaffOrganization[]
}
export interface AdminOrganizationService {
  getOrganizations(query: QueryOf<'GET admin/organizations'>): Promise<OrganizationPage>
  getOrganization(organizationId: number): Promise<StaffOrganization>
  updateOrganization(given: {
    organizationId: number
    organization: Pick<StaffOrganization, 'showAsOrganization'>
  }): Promise<StaffOrganization>
  /** Rejects with NOT_FOUND, and says so, where nobody has the address. */
  getUserByEmail(email: string): Promise<StaffUser>
  getWorkspacesForUser(userId: number): Promise<StaffWorkspace[]>
  transferWorkspaceToOrganization(given: { workspaceId: number; organizationId: number }): Promise<StaffWorkspace>
  transferUserToOrganization(given: { userId: number; organizationId: number }): Promise<StaffOrganization>
}

declare module '#client/core' {
  interface Services {
    AdminOrganizationService: AdminOrganizationService
    AdminOrganizationsState: ReturnType<typeof makeOrganizationsState>
  }
}

interface Words {
  progress: string
  success: string
  hasOkayButton?: true
  failure: (error: unknown) => { title?: string; message?: string }
}

export function makeOrganizationService({
  HttpService: http,
  ToastService: toasts,
}: Needs<'HttpService' | 'ToastService'>): AdminOrganizationService {
  /** One toast from the beginning to the end. */
  async function withProgress<T>(request: () => Promise<T>, words: Words): Promise<T> {
    const toast = toasts.create({ title: words.progress, showSpinner: true, onClick: false })
    try {
      const answer = await request()
      toast.update({ type: 'success', title: words.success, showSpinner: false, showOkayButton: words.hasOkayButton })
      toast.setToastTimeout(1500)
      return answer
    } catch (error) {
      const said = { title: undefined, message: undefined, ...words.failure(error) }
      toast.update({ type: 'error', showSpinner: false, showOkayButton: true, ...said })
      throw error
    }
  }

  return {
    getOrganizations: query => http.ask('GET admin/organizations', query),
    getOrganization: organizationId => http.ask('GET admin/organizations/:organizationId', { organizationId }),
    updateOrganization: ({ organizationId, organization }) =>
      withProgress(() => http.ask('PUT admin/organizations/:organizationId', organization, { organizationId }), {
        progress: 'Updating organization...',
        success: 'Organization has been updated.',
        failure(error) {
          console.error('An organization could not be updated', error)
          return { title: 'An error occurred when updating the organization.' }
        },
      }),
    async getUserByEmail(email) {
      const user = await http.ask('GET users/find-user-by-email', { email })
      if (user) return user
      toasts.create({
        type: 'error',
        message: `Could not find user with email "${email}".`,
        showOkayButton: true,
        timeout: 3000,
      })
      throw new TavrikError('NOT_FOUND')
    },
    async getWorkspacesForUser(userId) {
      try {
        return await http.ask('GET users/:userId/workspaces', { userId })
      } catch (error) {
        toasts.create({ type: 'error', title: 'Could not get workspaces for user.', showOkayButton: true })
        throw error
      }
    },
    transferWorkspaceToOrganization: place =>
      withProgress(() => http.ask('PUT workspaces/:workspaceId/organizations/:organizationId', place), {
        progress: 'Transferring workspace to organization',
        success: 'Transfer completed.',
        hasOkayButton: true,
        failure: () => ({ title: 'Could not transfer workspace.' }),
      }),
    transferUserToOrganization: place =>
      withProgress(() => http.ask('PUT admin/transfer/organizations/:organizationId/users/:userId', place), {
        progress: 'Transferring user to organization',
        success: 'Transfer completed.',
        hasOkayButton: true,
        failure: error => ({ title: 'Could not transfer user!', message: describeError(TavrikError.from(error)) }),
      }),
  }
}

/** The list of organizations, and what was searched for. It is still there when somebody comes back to it. */
export function makeOrganizationsState({ AdminOrganizationService: service }: Needs<'AdminOrganizationService'>) {
  const total$ = ObservableValue(0)
  const email$ = ObservableValue('')
  const loading$ = ObservableValue(false)
  const organizations$ = ObservableValue<readonly StaffOrganization[]>([])
  const hasAnswer$ = ObservableValue(false)
  /** A later search makes the answer to an earlier one useless. */
  let search = 0

  async function load(): Promise<void> {
    if (peek(loading$)) return
    loading$.setValue(true)
    const asked = search
    try {
      const held = peek(organizations$)
      const email = peek(email$).trim()
      const answer = await service.getOrganizations({ skip: held.length, ...(email && { email }) })
      if (asked === search) {
        const known = new Set(held.map(({ id }) => id))
        total$.setValue(answer.total)
        organizations$.setValue([...held, ...answer.organizations.filter(({ id }) => !known.has(id))])
        hasAnswer$.setValue(true)
      }
    } catch (error) {
      console.error('The organizations could not be loaded', error)
    } finally {
      loading$.setValue(false)
    }
    if (asked !== search) await load()
  }
  return {
    total$,
    email$,
    loading$,
    organizations$,
    hasAnswer$,
    search(): Promise<void> {
      search++
      hasAnswer$.setValue(false)
      organizations$.setValue([])
      return load()
    },
    loadMore: (): Promise<void> => (peek(total$) === peek(organizations$).length ? Promise.resolve() : load()),
  }
}
