import { pick } from 'es-toolkit'
import type { BodyOf } from '#contract/define'
import type { SamlConfiguration } from '#contract/identity'
import type { Organization } from '#contract/organizations'
import { TavrikError } from '#shared/errors/errors'
import { isEmailAddress } from '#shared/text/email-address'
import { attempt } from '../accounts/attempts'
import { originOf } from '../accounts/links'
import { changeOrganization } from '../organizations/organizations'
import { organizations } from '../organizations/records'
import { organizationTarget, requireRight } from '../rights/rights'
import { defineRoutes } from '../routes'
import { trustedSettings } from './entering'
import { consumerUrlOf, entityIdOf, readCertificate, samlAddressOf } from './saml'
import { findSamlOrganizationIds } from './ways-in'

const refuse = (name: keyof SamlConfiguration, why: string) =>
  new TavrikError('API_VALIDATION_FAILED', `${name} did not pass custom check`, why)

const trusted = Object.keys(trustedSettings) as (keyof typeof trustedSettings)[]

function readConfiguration(
  before: Organization,
  given: BodyOf<'PUT organizations/:organizationId/saml'>,
): Partial<Organization> {
  const values = {
    ...given,
    ...(given.samlLoginUrl && { samlLoginUrl: given.samlLoginUrl.trim() }),
    ...(given.samlEntityId && { samlEntityId: given.samlEntityId.trim() }),
    ...(given.samlCertificate?.trim() && { samlCertificate: readCertificate(given.samlCertificate) }),
  }
  const after = { ...before, ...values }
  const url = after.samlLoginUrl
  if (url && !(URL.canParse(url) && /^https?:$/.test(new URL(url).protocol)))
    throw refuse('samlLoginUrl', 'The sign-in address has to begin with https://')
  for (const name of trusted)
    if (after.samlIsEnabled && !after[name]?.trim())
      throw refuse(name, 'Single sign-on needs a sign-in address, an entity ID and a certificate.')
  return values
}

export default defineRoutes({
  'GET organizations/:organizationId/identity-addresses'(call) {
    const id = Number(call.path.organizationId)
    requireRight(call, organizationTarget(id), 'getOrganizationDetails')
    return {
      entityId: entityIdOf(call, { id }),
      consumerUrl: consumerUrlOf(call, { id }),
      signInUrl: samlAddressOf(call, { id }),
      scimUrl: `${originOf(call)}/api/scim/v2/organizations/${id}/`,
    }
  },

  'PUT organizations/:organizationId/saml'(call) {
    const { database, user, body } = call
    const id = Number(call.path.organizationId)
    requireRight(call, organizationTarget(id), 'updateOrganization')
    return call.write(({ now }) => {
      const before = organizations.get(database, id)
      const values = readConfiguration(before, body)
      const changed = trusted.filter(name => name in values && values[name] !== before[name])
      return changeOrganization({ ...call, now }, id, {
        ...pick(values, [...trusted, 'samlIsEnabled', 'samlProvisionUsers']),
        ...Object.fromEntries(changed.map(name => [trustedSettings[name], user.id])),
      })
    })
  },

  'POST auth/saml/urls'(call) {
    const name = call.body.emailOrUsername.trim()
    if (!name) throw new TavrikError('MISSING_PARAMETERS')
    if (name.includes('@') && !isEmailAddress(name)) throw new TavrikError('API_VALIDATION_FAILED')
    return attempt(call, name, forgive => {
      const ids = findSamlOrganizationIds(call.runtime, name)
      forgive()
      return ids.map(id => samlAddressOf(call, { id }))
    })
  },
})
