/** Single sign-on over SAML 2.0, with a configuration for each organization. The library checks what comes back. */

import { X509Certificate } from 'node:crypto'
import type { CacheProvider, Profile, SAML } from '@node-saml/node-saml'
import type { Organization } from '#contract/organizations'
import { TavrikError } from '#shared/errors/errors'
import { isEmailAddress } from '#shared/text/email-address'
import { originOf } from '../accounts/links'
import { nameFrom } from '../accounts/names'
import { log } from '../log'
import type { AnyCall } from '../routes'
import type { Database } from '../runtime'

const hourMs = 3_600_000
/** Anybody can make a request. */
const maxMessages = 50_000
export const formatOfNames = 'urn:oasis:names:tc:SAML:1.1:nameid-format:emailAddress'

/** What the library has to remember: requests that wait for an answer, and answers that were used. */
const makeMemory = (database: Database): CacheProvider => {
  const read = (statement: string, id: string) =>
    (database.prepare(statement).get(id, Date.now()) as { value: string } | undefined)?.value ?? null
  const save = (id: string, value: string, expiresAt: number) => {
    database
      .prepare('DELETE FROM samlMessages WHERE expires_at < ? OR rowid <= (SELECT max(rowid) FROM samlMessages) - ?')
      .run(Date.now(), maxMessages)
    return database.prepare('INSERT OR IGNORE INTO samlMessages VALUES (?, ?, ?)').run(id, value, expiresAt).changes > 0
  }
  const consume = (id: string) => read('DELETE FROM samlMessages WHERE id = ? AND expires_at > ? RETURNING value', id)
  return {
    async saveAsync(id, value) {
      return save(id, value, Date.now() + hourMs) ? { value, createdAt: Date.now() } : null
    },
    getAsync: async id => read('SELECT value FROM samlMessages WHERE id = ? AND expires_at > ?', id),
    removeAsync: async id => (id === null ? null : consume(id)),
    consumeAsync: async id => consume(id),
    saveIfAbsentAsync: async (id, value, expiresAt) => save(id, value, expiresAt),
  }
}

/** By which the identity provider knows this organization. No other organization's assertions name it. */
export const entityIdOf = (call: AnyCall, { id }: Pick<Organization, 'id'>): string =>
  `${originOf(call)}/api/v1/organizations/${id}/saml/metadata`
export const samlAddressOf = (call: AnyCall, { id }: Pick<Organization, 'id'>): string =>
  `${originOf(call)}/api/v1/auth/saml/organizations/${id}`
export const consumerUrlOf = (call: AnyCall, organization: Pick<Organization, 'id'>): string =>
  `${samlAddressOf(call, organization)}/acs`

async function openSaml(call: AnyCall, organization: Organization): Promise<SAML> {
  // Large, and few servers need it.
  const { SAML, ValidateInResponseTo } = await import('@node-saml/node-saml')
  const { samlLoginUrl, samlEntityId, samlCertificate } = organization
  const issuer = entityIdOf(call, organization)
  return new SAML({
    issuer,
    audience: issuer,
    callbackUrl: consumerUrlOf(call, organization),
    entryPoint: samlLoginUrl ?? '',
    idpIssuer: samlEntityId ?? '',
    idpCert: samlCertificate ?? '',
    identifierFormat: formatOfNames,
    // Most identity providers sign the assertion only.
    wantAssertionsSigned: true,
    wantAuthnResponseSigned: false,
    // How people prove who they are is the identity provider's business.
    disableRequestedAuthnContext: true,
    validateInResponseTo: ValidateInResponseTo.always,
    rejectReplayedAssertions: true,
    requestIdExpirationPeriodMs: hourMs,
    acceptedClockSkewMs: 60_000,
    cacheProvider: makeMemory(call.database),
  })
}

export const makeLoginUrl = async (call: AnyCall, organization: Organization, state: string): Promise<string> =>
  (await openSaml(call, organization)).getAuthorizeUrlAsync(state, undefined, {})

export async function writeMetadata(call: AnyCall, organization: Pick<Organization, 'id'>): Promise<string> {
  const { generateServiceProviderMetadata } = await import('@node-saml/node-saml')
  return generateServiceProviderMetadata({
    issuer: entityIdOf(call, organization),
    callbackUrl: consumerUrlOf(call, organization),
    identifierFormat: formatOfNames,
    wantAssertionsSigned: true,
  })
}

export interface OutsidePerson {
  email: string
  fullname: string
}

/**
 * The format has some sixty. For each further one the library looks through the whole text, and it does so before it knows
 * who has signed it.
 */
const maxTagNames = 500
function checkTagNames(answer: string): void {
  const names = new Set<string>()
  for (const [, name = ''] of Buffer.from(answer, 'base64')
    .toString()
    .matchAll(/<([^\s/>!?]+)/g)) {
    names.add(name)
    if (names.size > maxTagNames) throw new TavrikError('SAML_INVALID_SIGNATURE')
  }
}

/** Who was signed in elsewhere. Throws for whatever is not a fresh assertion for this organization. */
export async function readAnswer(call: AnyCall, organization: Organization, answer: string): Promise<OutsidePerson> {
  checkTagNames(answer)
  const saml = await openSaml(call, organization)
  const { profile } = await saml.validatePostResponseAsync({ SAMLResponse: answer }).catch(error => {
    // For the administrator, who has to find out what is set up wrong.
    log(`Single sign-on of organization ${organization.id}`, error)
    throw new TavrikError('SAML_INVALID_SIGNATURE')
  })
  if (!profile) throw new TavrikError('SAML_INVALID_SIGNATURE')
  return readPerson(profile)
}

const claims = 'http://schemas.xmlsoap.org/ws/2005/05/identity/claims/'
const names = {
  email: ['email', 'mail', 'emailaddress', `${claims}emailaddress`, 'urn:oid:0.9.2342.19200300.100.1.3'],
  full: [
    'displayname',
    'http://schemas.microsoft.com/identity/claims/displayname',
    'urn:oid:2.16.840.1.113730.3.1.241',
  ],
  first: ['givenname', 'firstname', 'first_name', `${claims}givenname`, 'urn:oid:2.5.4.42'],
  last: ['surname', 'sn', 'lastname', 'last_name', `${claims}surname`, 'urn:oid:2.5.4.4'],
  common: ['cn', 'name', 'fullname', 'urn:oid:2.5.4.3'],
}

export function readPerson(profile: Pick<Profile, 'nameID' | 'nameIDFormat'> & Record<string, unknown>): OutsidePerson {
  const email = profile.nameID.trim()
  if (profile.nameIDFormat !== formatOfNames) throw new TavrikError('SAML_INVALID_FORMAT')
  if (!isEmailAddress(email)) throw new TavrikError('SAML_INVALID_EMAIL')
  const attributes = new Map(Object.entries(profile).map(([name, value]) => [name.toLowerCase(), [value].flat()[0]]))
  const find = (kind: keyof typeof names) => {
    const value = names[kind].map(name => attributes.get(name.toLowerCase())).find(Boolean)
    return typeof value === 'string' ? value : undefined
  }
  const claimed = find('email')
  if (claimed && claimed.trim().toLowerCase() !== email.toLowerCase()) throw new TavrikError('SAML_EMAIL_CLAIM')
  const both = [find('first'), find('last')].filter(Boolean).join(' ')
  return { email, fullname: nameFrom([find('full'), both, find('common')], email) }
}

/** As it is stored: PEM. Identity providers show it with and without its frame. */
export function readCertificate(given: string): string {
  const text = given.replace(/-----(BEGIN|END) CERTIFICATE-----/g, '').replace(/\s/g, '')
  try {
    return new X509Certificate(Buffer.from(text, 'base64')).toString().trim()
  } catch {
    throw new TavrikError(
      'API_VALIDATION_FAILED',
      'samlCertificate is no certificate',
      'This is no certificate. Copy the whole text that your identity provider shows, in one piece.',
    )
  }
}
