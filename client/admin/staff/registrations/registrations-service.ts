/** `AdminRegistrationsService`: the columns of the registrations, and how each of their cells is written. */
import { sortBy } from 'es-toolkit'
import type { Needs } from '#client/core'
import { getLocale } from '#client/core'
import type { AccountOrigin, RegisteredUser } from '#contract/staff'
import { findRole } from '#shared/people/roles'

export interface RegistrationColumn {
  key: string
  name: string
  format?: (user: RegisteredUser) => string
  /** Drawn otherwise than as a text. */
  component?: 'organizations'
}
type InOrganization = { user: RegisteredUser; organizationId: number }

export type AdminRegistrationsService = ReturnType<typeof makeRegistrationsService>
declare module '#client/core' {
  interface Services {
    AdminRegistrationsService: AdminRegistrationsService
  }
}

const pluralize = (count: number, word: string): string => `${count} ${word}${count === 1 ? '' : 's'}`

function writeOrigin(origin: AccountOrigin | null): string {
  if (!origin) return ''
  if (origin.provider === 'utm') {
    const pairs = Object.entries(origin.utm ?? {}).sort(([a], [b]) => (a < b ? -1 : 1))
    return `utm (${pairs.map(([key, value]) => `${key}: ${value}`).join(', ')})`
  }
  if (origin.provider === 'invitation')
    return `invitation (${origin.invitedByEmail || origin.invitedByUserId || '<unknown>'})`
  return origin.provider
}

const labels: Readonly<Record<string, string>> = {
  organizationOwner: 'owner',
  organizationAdmin: 'admin',
  organizationUser: 'user',
  organizationEditor: 'editor',
  readOnlyOrganizationUser: 'readonly',
}
const roleIn = ({ user, organizationId }: InOrganization) => user.accesses.Organization[organizationId]?.roleId

const getOrganizationIdsForUser = ({ user }: { user: RegisteredUser }): number[] =>
  sortBy(
    user.organizationIds.map(id => ({
      id,
      place: id === user.organizationId ? 0 : 1,
      rank: findRole(roleIn({ user, organizationId: id }))?.sortOrder ?? Number.POSITIVE_INFINITY,
    })),
    ['place', 'rank', 'id'],
  ).map(({ id }) => id)
function getOrganizationLabel({ user, organizationId }: InOrganization): string {
  const roleId = roleIn({ user, organizationId })
  if (roleId) return labels[roleId] ?? roleId
  return user.organizationId === organizationId ? 'primary' : 'guest'
}

function writeAccesses({ accesses }: RegisteredUser): string {
  const counts = [
    [Object.keys(accesses.Workspace).length, 'workspace'],
    [Object.keys(accesses.List).length, 'list'],
  ] as const
  return counts.flatMap(([count, word]) => (count > 0 ? pluralize(count, word) : [])).join(', ')
}

const writeTime = (time: string): string => {
  const write = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(getLocale(), options).format(new Date(time))
  const day = write({ day: '2-digit', month: '2-digit', year: 'numeric' })
  return `${day} ${write({ hour: 'numeric', minute: '2-digit' })}`
}

export function makeRegistrationsService({
  SharedAppLogic: { getAppShortName },
  TavrikUrlService: urls,
}: Needs<'SharedAppLogic' | 'TavrikUrlService'>) {
  const columns: readonly RegistrationColumn[] = [
    { key: 'fullname', name: 'Name' },
    { key: 'language', name: 'Language' },
    {
      key: 'apps',
      name: 'Installed Apps',
      format: ({ apps }) => apps.toSorted().map(getAppShortName).join(', '),
    },
    { key: 'email', name: 'Primary Email' },
    { key: 'isVerified', name: 'Email Verified' },
    { key: 'origin', name: 'Origin', format: ({ origin }) => writeOrigin(origin) },
    {
      key: 'organizations',
      name: 'Organizations',
      component: 'organizations',
      format: user =>
        getOrganizationIdsForUser({ user })
          .map(organizationId => `${organizationId} (${getOrganizationLabel({ user, organizationId })})`)
          .join('\n'),
    },
    { key: 'accesses', name: 'Accesses', format: writeAccesses },
    { key: 'registered_at', name: 'Registration Date', format: ({ registered_at }) => writeTime(registered_at) },
  ]
  return {
    getColumns: () => columns,
    formatColumnValue: ({ user, column }: { user: RegisteredUser; column: RegistrationColumn }): string =>
      (column.format?.(user) ?? String(Reflect.get(user, column.key) ?? '')).trim(),
    pluralize,
    getOrganizationIdsForUser,
    getOrganizationLabel,
    getHrefForOrganization: (organizationId: number): string =>
      urls.getAbsolutePathOfState('admin.organizationDetails', { organizationId }),
  }
}
