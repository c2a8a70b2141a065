/** The addresses of the staff console. Its texts are plain English: only the platform's own people read them. */
import type { FunctionComponent } from 'preact'
import { after, defineStates, type StateContext } from '#client/shell'
import { states } from '#contract/define'
import type { StaffOrganization } from '#contract/staff'
import { TavrikError } from '#shared/errors/errors'

export const consoleAddresses = states({
  admin: { url: '/admin' },
  'admin.summary': { url: '/summary' },
  'admin.statistics': { url: '/statistics' },
  'admin.retention': { url: '/retention' },
  'admin.organizations': { url: '/organizations' },
  'admin.organizationDetails': { url: '/organizations/:organizationId?appType' },
  'admin.registrations': { url: '/registrations' },
  'admin.userSearch': { url: '/user-search' },
  'admin.activeUsers': { url: '/active-users?since&after' },
  'admin.coldStorage': { url: '/cold-storage' },
  'admin.backgrounds': { url: '/backgrounds' },
  'admin.oauth': { url: '/oauth' },
  'admin.automations': { url: '/automations?durationUnit&startDate&endDate' },
})

const page = (title: string, view: () => Promise<FunctionComponent<never>>) => ({ title: () => title, view })
/** A filter that changes stays on its screen. */
const dynamic = { dynamic: true, value: null, squash: true } as const

export default defineStates(consoleAddresses, {
  admin: {
    redirectTo: 'admin.summary',
    resolve: {
      /** Somebody else may have signed in since the console was loaded. */
      checkSuperAdmin: after(['authenticatedUser'], (_, { authenticatedUser }) => {
        if (authenticatedUser?.isSuperAdmin !== true) throw new TavrikError('FORBIDDEN')
        return true
      }),
      navigationParams: after(['checkSuperAdmin'], ({ service }) =>
        service('NavigationBarParameterService').setParams({ title: 'Admin' }),
      ),
    },
    module: 'tavrik.admin',
    view: () => import('./console-frame').then(file => file.ConsoleFrame),
  },
  'admin.summary': page('Summary', () => import('./figures/summary-page').then(file => file.SummaryPage)),
  'admin.statistics': page('Statistics', () => import('./figures/statistics-page').then(file => file.StatisticsPage)),
  'admin.retention': page('Retention', () => import('./retention/retention-page').then(file => file.RetentionPage)),
  'admin.organizations': page('Organizations', () =>
    import('./organizations/organizations-page').then(file => file.OrganizationsPage),
  ),
  'admin.organizationDetails': {
    title: () => 'Organization Details',
    resolve: {
      organization: after(
        ['checkSuperAdmin'],
        ({ service, params }: StateContext): Promise<StaffOrganization> =>
          service('AdminOrganizationService').getOrganization(params.organizationId),
      ),
    },
    view: () => import('./organizations/organizations-page').then(file => file.OrganizationPage),
  },
  'admin.registrations': page('Registrations', () =>
    import('./registrations/registrations-page').then(file => file.RegistrationsPage),
  ),
  'admin.userSearch': page('Users', () => import('./users/user-search-page').then(file => file.UserSearchPage)),
  'admin.activeUsers': page('Active Users', () =>
    import('./figures/active-users-page').then(file => file.ActiveUsersPage),
  ),
  'admin.coldStorage': page('Cold Storage', () =>
    import('./organizations/cold-storage-page').then(file => file.ColdStoragePage),
  ),
  'admin.backgrounds': page('Backgrounds', () => import('./themes/themes-page').then(file => file.ThemesPage)),
  'admin.oauth': page('OAuth', () => import('./clients/oauth-page').then(file => file.OAuthPage)),
  'admin.automations': {
    ...page('Automations', () => import('./figures/automations-page').then(file => file.AutomationsPage)),
    params: { durationUnit: dynamic, startDate: dynamic, endDate: dynamic },
  },
})

declare module '#contract/define' {
  interface States extends ConsoleAddresses {}
}
type ConsoleAddresses = typeof consoleAddresses
