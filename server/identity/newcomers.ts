/**
 * Who somebody is here whom a provider has signed in. Only the account there counts: an address that it names joins no
 * existing account, and is confirmed by mail like any other.
 */
import type { Account } from '#contract/accounts'
import { TavrikError } from '#shared/errors/errors'
import { getLocalizedUserSettings } from '#shared/settings/settings'
import { getAccount } from '../accesses/persons'
import { changed } from '../accounts/change'
import { addPerson, beginAccount, findByAddress } from '../accounts/people'
import { organizations } from '../organizations/records'
import type { AnyCall } from '../routes'
import { sendFirstLink } from './first-link'
import { findJoined, joinAccount } from './joined-accounts'
import type { SignInReturn } from './outside-sign-ins'
import type { ProviderProfile } from './providers'

export async function enterFromProvider(
  call: AnyCall,
  profile: ProviderProfile,
  returned: SignInReturn<object>,
): Promise<number> {
  const { database } = call
  const { provider, providerId, email, isEmailProved } = profile
  const joined = { provider: provider.name, providerId }
  const joinedId = findJoined(database, joined)
  if (joinedId !== undefined) {
    const { organizationId, deactivated_at } = getAccount(database, joinedId)
    if (deactivated_at) throw new TavrikError('FORBIDDEN')
    if (!organizations.get(database, organizationId as number)[provider.permissionKey])
      throw new TavrikError('FORBIDDEN_BY_ORGANIZATION')
    return joinedId
  }
  const knownId = findByAddress(database, email)
  if (knownId !== undefined) {
    if (isEmailProved) returned.offerJoining(knownId, joined)
    throw new TavrikError('RESOURCE_ALREADY_EXISTS')
  }
  const account = await openAccount(call, profile, returned.secrets.language)
  sendFirstLink(call, account)
  return account.id
}

function openAccount(
  call: AnyCall,
  { provider, providerId, email, fullname }: ProviderProfile,
  language: string,
): Promise<Account> {
  const { database } = call
  return call.runtime.writeAs({})(({ now }) => {
    const id = addPerson(database, { fullname, email }, now)
    return changed(database, id, now, () => {
      const settings = getLocalizedUserSettings(language, call.request.headers.get('accept-language'))
      beginAccount(database, id, { settings: JSON.stringify(settings) }, now)
      joinAccount(database, id, { provider: provider.name, providerId })
    })
  })
}
