/** How the members of an organization get in from outside: single sign-on, provisioning, and sign-in providers. */
import { requests, type } from '#contract/define'
import type { Organization } from '#contract/organizations'

const flag = { type: ['boolean', 'absent'] } as const
const setting = { type: ['string', 'null', 'absent'], max: 2000 } as const

/** Single sign-on over SAML 2.0. Only administrators are told. */
export interface SamlConfiguration {
  samlIsEnabled: boolean
  /** Where the identity provider signs people in. */
  samlLoginUrl: string | null
  samlEntityId: string | null
  /** With which the identity provider signs its assertions: PEM, or only its text. */
  samlCertificate: string | null
  /** Whoever signs in there and has no account yet is given one. */
  samlProvisionUsers: boolean
  /** Who has set the address, the entity ID and the certificate: they can sign in as whomever these name. */
  samlSetBy: number | null
  samlEntitySetBy: number | null
  samlCertificateSetBy: number | null
}

/** Provisioning over SCIM 2.0. Only administrators are told. */
export interface ScimConfiguration {
  scimIsEnabled: boolean
  /** Since when the present secret holds. */
  scimSecretCreated_at: string | null
}

/** What is typed into the identity provider, and told to members. */
export interface IdentityAddresses {
  /** Names the organization, and describes it under this address. */
  entityId: string
  /** Where the identity provider sends its answers. */
  consumerUrl: string
  /** Where members begin: leads to the identity provider. */
  signInUrl: string
  /** Where a directory provisions accounts. */
  scimUrl: string
}

declare module '#contract/organizations' {
  interface Organization extends Partial<SamlConfiguration>, Partial<ScimConfiguration> {}
}

const organization = { answer: type<Organization>() } as const

export const identityRequests = requests({
  'GET organizations/:organizationId/identity-addresses': { answer: type<IdentityAddresses>() },
  /** What is left out stays as it is. */
  'PUT organizations/:organizationId/saml': {
    ...organization,
    body: {
      samlIsEnabled: flag,
      samlLoginUrl: setting,
      samlEntityId: setting,
      samlCertificate: { ...setting, max: 20_000 },
      samlProvisionUsers: flag,
    },
  },
  'PUT organizations/:organizationId/scim': { ...organization, body: { scimIsEnabled: { type: 'boolean' } } },
  /** The former secret ends. The new one is told this once. */
  'POST organizations/:organizationId/scim/secret': { answer: type<{ secret: string }>() },
  'DELETE organizations/:organizationId/scim/secret': { answer: type<void>() },

  /** Where this person's organizations sign people in. */
  'POST auth/saml/urls': {
    isOpenToGuests: true,
    body: { emailOrUsername: { type: 'string', max: 1000 } },
    answer: type<string[]>(),
  },
})

declare module '#contract/define' {
  interface Requests extends IdentityRequests {}
}
type IdentityRequests = typeof identityRequests
