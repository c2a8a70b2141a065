/** Mails to a list become entries of it. The address says who made it, for whom, and proves with the hash that the list gave it out. */

/** Where each environment receives them. */
export const listEmailDomains = {
  development: 'lists.development.tavrik.example',
  staging: 'lists.staging.tavrik.example',
  production: 'lists.tavrik.example',
} as const
export type Environment = keyof typeof listEmailDomains

/** `creator` and `assignee` are user names. */
export const buildListEmailAddress = ({
  creator,
  assignee,
  listId,
  hash,
  env = 'development',
}: {
  creator: string
  assignee?: string | null
  listId: number
  hash: string
  env?: Environment
}): string => `${[creator, ...(assignee ? [assignee] : []), listId, hash].join('.')}@${listEmailDomains[env]}`
