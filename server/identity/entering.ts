/**
 * Who somebody is here whom an organization's identity provider has signed in. It can name any address, so it reaches
 * only accounts that the organization manages. One that is made here stays the organization's until its owner has
 * confirmed the address by mail: what outsiders share with that address waits for them.
 */
import type { Account } from '#contract/accounts'
import type { SamlConfiguration } from '#contract/identity'
import type { Organization } from '#contract/organizations'
import { originProviders } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { getLocalizedUserSettings } from '#shared/settings/settings'
import { getAccount } from '../accesses/persons'
import { idsOf } from '../accesses/records'
import { changed } from '../accounts/change'
import { withdrawKeys } from '../accounts/keys'
import { noteOrigin } from '../accounts/origins'
import { addPerson, findByAddress, keepApps } from '../accounts/people'
import type { ResourceChange } from '../action'
import { claim } from '../organizations/managed-accounts'
import { addMember, isOwner, moveAccount } from '../organizations/members'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'
import { sendFirstLink } from './first-link'
import type { OutsidePerson } from './saml'

interface Entered {
  id: number
  isNew: boolean
}

/**
 * An address that is not confirmed names somebody only if the organization itself gave it. So does the name under which
 * its directory knows them.
 */
const ofAddress = `SELECT users.id FROM users LEFT JOIN emails ON emails.userId = users.id AND emails.email = ?2
  WHERE organizationId = ?1 AND deprecated_at IS NULL AND (isVerified
    OR users.id IN (SELECT userId FROM accountClaims WHERE organizationId = ?1 AND accountClaims.email = ?2)
    OR users.id IN (SELECT userId FROM provisionedUsers WHERE organizationId = ?1 AND userName = ?2))
  ORDER BY isVerified = 1 DESC, registered_at IS NULL, users.id LIMIT 1`

/** Each with whoever has set it last. */
export const trustedSettings = {
  samlLoginUrl: 'samlSetBy',
  samlEntityId: 'samlEntitySetBy',
  samlCertificate: 'samlCertificateSetBy',
} as const satisfies Partial<Record<keyof SamlConfiguration, keyof SamlConfiguration>>

/** Other administrators could set up an identity provider that says it was these people. */
function checkReach(database: Database, organization: Organization, { id, isSuperAdmin }: Account): void {
  const isOutOfReach = isSuperAdmin || isOwner(database, organization.id, id)
  if (isOutOfReach && Object.values(trustedSettings).some(setter => organization[setter] !== id))
    throw new TavrikError('FORBIDDEN')
}

export async function enterOrganization(
  call: AnyCall,
  organization: Organization,
  { email, fullname }: OutsidePerson,
  language: string,
): Promise<number> {
  const { runtime, database } = call
  const entered = await runtime.writeAs({ origin: { provider: originProviders.saml.id } })(
    ({ now }): { result: Entered; changes?: ResourceChange[] } => {
      const [knownId] = idsOf(database, ofAddress, organization.id, email)
      const known = knownId === undefined ? undefined : getAccount(database, knownId)
      if (known) checkReach(database, organization, known)
      if (known?.deactivated_at) throw new TavrikError('FORBIDDEN')
      if (known?.registered_at) return { result: { id: known.id, isNew: false } }
      if (!known && !organization.samlProvisionUsers) throw new TavrikError('NOT_FOUND')
      if (!known && findByAddress(database, email) !== undefined) throw new TavrikError('NOT_ELIGIBLE')

      const writing = { database, now }
      const made: ResourceChange[] = []
      const id = known?.id ?? addPerson(database, { fullname, email }, now)
      if (!known) {
        claim(database, id, organization.id)
        noteOrigin(database, id, { provider: 'saml' })
        made.push(...moveAccount(writing, id, organization.id), ...addMember(writing, organization.id, id))
      }
      const { changes } = changed(database, id, now, () => {
        database
          .prepare('UPDATE users SET settings = ?, registered_at = ? WHERE id = ?')
          .run(JSON.stringify(getLocalizedUserSettings(language, call.request.headers.get('accept-language'))), now, id)
        database.prepare('INSERT OR IGNORE INTO credentials (userId) VALUES (?)').run(id)
        // Whoever has the letter confirms the address instead: the account is there now.
        withdrawKeys(database, 'invitation', id)
        if (!known?.appInstances.length) keepApps(database, id, ['base'])
      })
      return { result: { id, isNew: true }, changes: [...made, ...changes] }
    },
  )
  if (entered.isNew) sendFirstLink(call, getAccount(database, entered.id))
  return entered.id
}
