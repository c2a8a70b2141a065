/**
 * Mails to a list become entries of it. The address says who made it, for whom, and proves with the hash that the list
 * gave it out.
 */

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
