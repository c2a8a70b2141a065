/**
 * Keys and outside applications do a person's work. Whatever would let them in for good, or shut the person out, they
 * may not.
 */
import type { ActionName } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'

const ownRequests = [
  // Some of these answer with a session like any other.
  /^\w+ auth\/(?!(currentuser|ip|logout|oauth\/.*)$)/,
  /^\w+ (emails|oauth|admin)\//,
  /^\w+ users\/me\/(apikey|devices|emails|password|personal-data|providers|tokens|twofactor)\b/,
  /^DELETE users\/me($|\/apps\/)/,
  // Who manages an account can take it away.
  /^DELETE organizations\/:\w+\/users\//,
  /^PUT organizations\/:\w+\/acquisition/,
]
export const isForPersonOnly = (request: string): boolean => ownRequests.some(pattern => pattern.test(request))

/** The actions behind these requests, which a batch can name too. */
export const ownActions: readonly (ActionName | undefined)[] = [
  'CHANGE_API_KEY',
  'DEPRECATE_PROVIDER',
  'DEPRECATE_EMAIL',
]

export const makeRefusal = () => new TavrikError('FORBIDDEN', 'Only somebody who has signed in himself can do this')
