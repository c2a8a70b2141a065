/**
 * What connects an account with the world outside: its key for the API, linked sign-ins, the newsletter, and phones.
 */
import { actions, commands, loaders, requests, string, type } from '#contract/define'
import type { User } from '#contract/users'

/** A sign-in of an outside provider that opens this account. */
export interface LinkedProvider {
  uuid: string
  provider: string
}

declare module '#contract/accounts' {
  interface AccountFields {
    providers: LinkedProvider[]
    /** Null without a key. The key itself is known only to whoever made it. */
    apiKeyCreated_at: string | null
  }
}

/** Requests bear the key as `Authorization: Bearer <key>`. */
export interface NewApiKey {
  apiKey: string
  user: User
}

export const connectionActions = actions({
  /** Ends the key before it. */
  CHANGE_API_KEY: { resource: 'CURRENT_USER', result: type<NewApiKey>() },
  DEPRECATE_PROVIDER: { resource: 'CURRENT_USER', payload: { providerUUID: string }, result: type<User>() },
})

const name = { type: 'string', customCheck: (given: string) => given !== '' && given.length <= 50 } as const
const device = {
  deviceToken: { type: 'string', isSecret: true, customCheck: (given: string) => given !== '' && given.length <= 4096 },
  operatingSystem: name,
  appType: name,
} as const
const newsletter = { isSubscribed: { type: 'boolean' } } as const

export const connectionRequests = requests({
  'POST users/me/apikey': { answer: type<NewApiKey>() },
  'DELETE users/me/providers/:providerUUID': { answer: type<User>() },
  'GET users/me/newsletterStatus': { answer: type<boolean>() },
  'PUT users/me/newsletterStatus': { body: newsletter, answer: type<boolean>() },
  /** A phone belongs to whoever registered it last, until they sign out there. */
  'POST users/me/devices': { body: device, answer: type<void>() },
})

export const connectionLoaders = loaders({
  CURRENT_USER: { loadNewsletterStatus: { result: type<boolean>() } },
})

export const connectionCommands = commands({
  updateNewsletterStatusForMe: { params: newsletter, result: type<boolean>() },
  registerDevice: { params: device, result: type<null>() },
  /** What was loaded with the token goes with it. What is not sent yet waits for its person. */
  clearAccessToken: { result: type<null>() },
})

declare module '#contract/define' {
  interface Actions extends ConnectionActions {}
  interface Requests extends ConnectionRequests {}
  interface Commands extends ConnectionCommands {}
  interface LoaderAreas {
    connections: typeof connectionLoaders
  }
}
type ConnectionActions = typeof connectionActions
type ConnectionRequests = typeof connectionRequests
type ConnectionCommands = typeof connectionCommands
