/**
 * Mails to a list become entries of it. The address says who made it, for whom, and proves with the hash that the list
 * gave it out.
 */
import type { FieldTypeName } from '../elements/element-categories'
import type { EmailField } from '../formats/addons'

/** Where each environment receives them, unless its settings say otherwise. */
const defaultDomains = {
  development: 'lists.development.tavrik.example',
  staging: 'lists.staging.tavrik.example',
  production: 'lists.tavrik.example',
} as const
export type Environment = keyof typeof defaultDomains
/** Whoever hosts an environment names the domain whose mails reach it. */
export type ListEmailDomains = { readonly [Name in Environment]?: string }

interface ListEmail {
  /** User names. */
  creator: string
  assignee?: string | null
  listId: number
  hash: string
  env?: Environment
  domains?: ListEmailDomains
}
export const buildListEmailAddress = ({
  creator,
  assignee,
  listId,
  hash,
  env = 'development',
  domains,
}: ListEmail): string =>
  `${[creator, ...(assignee ? [assignee] : []), listId, hash].join('.')}@${domains?.[env] ?? defaultDomains[env]}`

/** What such an address says. User names and hashes hold no dot. */
export function readListEmailAddress(address: string) {
  const at = address.lastIndexOf('@')
  const parts = address.slice(0, at).split('.')
  const [hash = '', listId = '', assignee] = [parts.at(-1), parts.at(-2), parts.length === 4 ? parts[1] : undefined]
  if (at < 0 || parts.length < 3 || parts.length > 4 || !/^\d{1,15}$/.test(listId)) return undefined
  return { creator: parts[0] as string, assignee, listId: Number(listId), hash, domain: address.slice(at + 1) }
}

/** So many people are named with an address of their own. */
export const maxEmailExamples = 10

const hashDigits = '0123456789abcdefghijklmnopqrstuv'
/** Whoever knows it writes into the list: nobody shall guess it. Short, because mail programs cut long addresses. */
export const createListEmailHash = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => hashDigits[byte % 32]).join('')

/** In the list's settings, under `emails`. */
export interface ListEmailSettings {
  hash: string
  /** Where new entries stand; at the top where nothing is said. */
  position?: 'top' | 'bottom'
  /** The field of each part of a mail. -1: somebody wants none. */
  elementIds?: { readonly [Part in EmailField]?: number }
}

/** Which fields can hold each part. */
export const typesOfEmailField: { readonly [Part in EmailField]: readonly FieldTypeName[] } = {
  subject: ['Textfield'],
  body: ['Textfield'],
  sender: ['Textfield', 'Link'],
  date: ['Date'],
  assignTo: ['Persons'],
  attachments: ['Files'],
}
