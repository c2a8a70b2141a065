/**
 * Keys and outside applications do a person's work. Whatever would let them in for good, or shut the person out, they
 * may not.
 */
import { isEqual, pick } from 'es-toolkit'
import type { ActionName } from '#contract/define'
import { type Organization, type OrganizationPermissions, organizationPermissions } from '#contract/organizations'
import { TavrikError } from '#shared/errors/errors'
import type { ResourceChange } from '../action'
import { entrances } from '../organizations/organizations'

const ownRequests = [
  // Some of these answer with a session like any other.
  /^\w+ auth\/(?!(currentuser|ip|logout|oauth\/.*)$)/,
  /^\w+ (emails|oauth|admin)\//,
  /^\w+ users\/me\/(apikey|devices|emails|password|personal-data|providers|tokens|twofactor)\b/,
  /^DELETE users\/me($|\/apps\/)/,
  // Who manages an account can take it away.
  /^DELETE organizations\/:\w+\/users\//,
  /^PUT organizations\/:\w+\/acquisition/,
  /^\w+ organizations\/:\w+\/(saml|scim)\b/,
]
export const isForPersonOnly = (request: string): boolean => ownRequests.some(pattern => pattern.test(request))

/** The actions behind these requests, which a batch can name too. */
export const ownActions: readonly (ActionName | undefined)[] = [
  'CHANGE_API_KEY',
  'DEPRECATE_PROVIDER',
  'DEPRECATE_EMAIL',
]

const waysIn = Object.keys(organizationPermissions).filter((name): name is keyof OrganizationPermissions =>
  name.startsWith('canUsersLoginWith'),
)
/** Who can sign in as its members, and from where: whoever decides that gets in as somebody, or shuts them out. */
export const opensOtherwise = ({ resource, before, after }: ResourceChange): boolean => {
  if (resource !== 'ORGANIZATION' || !before || !after) return false
  const read = (organization: Organization) => [
    pick(organization, [...entrances, ...waysIn]),
    organization.settings.ipAddressRestrictions ?? [],
  ]
  return !isEqual(read(before), read(after))
}

export const makeRefusal = () => new TavrikError('FORBIDDEN', 'Only somebody who has signed in himself can do this')
