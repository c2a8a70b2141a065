/**
 * What store and server say to each other besides single requests: the messages of the socket, several actions at once,
 * and the headers by which the server knows a repeat and a listener. An area adds its pushes by declaration merging.
 */
import { largeBody, requests, string, type } from '#contract/define'
import type { ListEntry, ReplacedInEntry } from '#contract/entries'
import type { CategorySortOrder, List, ReplacedName, Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { anyJson } from '#contract/values'
import type { ErrorRecord } from '#shared/errors/errors'

export const requestHeaders = {
  /** Every write bears its action's uuid: one that succeeded is not carried out again. */
  actionUuid: 'tavrik-action-uuid',
  /** The number of the request within one save, where a save sends several. */
  actionStep: 'tavrik-action-step',
  /** Of a command, which is no action: the same when a page asks for it again, since another store has taken over. */
  commandUuid: 'tavrik-command-uuid',
  /** The change is not told to this connection. */
  quietConnection: 'tavrik-quiet-connection',
  clientVersion: 'tavrik-client-version',
  appType: 'tavrik-app-type',
  /** Of a guest's device: accounts have their own. */
  timezone: 'tavrik-timezone',
  captchaKey: 'tavrik-captcha-key',
  captchaSolution: 'tavrik-captcha-solution',
} as const
/** What an answer tells beside its body. */
export const answerHeaders = {
  /**
   * The change has taken entries out of the sight of whoever made it: `count` and the `title` of the first, written as in
   * an address. A change in several steps tells of each, with a comma between them.
   */
  outOfSight: 'tavrik-out-of-sight',
  /**
   * What was to be taken back stays in some places, because somebody else has changed it since: `count`, and the `title` of
   * the first ones, written in the same way. A repeated request hears it again.
   */
  leftAlone: 'tavrik-left-alone',
} as const

/**
 * Every message is one MessagePack map in a binary frame. The app's type stands in the address:
 * `/api/socket?appType=…`.
 */
export const socketPath = '/api/socket'
/**
 * Pings are messages, since a page never sees those of the protocol. The client answers each, and counts on one within
 * 120 s.
 */
export const pingEvery = 30_000

export type ToServer =
  | { messagetype: 'pong' }
  /** Answered with the connection's id. */
  | { messagetype: 'connectionId' }
  | ({ accessToken?: string } & (
      | { messagetype: 'joinRoomsForMe' }
      /** `tavrik_room_list_5`: for guests. Whoever joined for themselves hears of all that they may see. */
      | { messagetype: 'joinRooms' | 'leaveRooms'; rooms: string[] }
      | SentTo<ClientPushes, 'push'>
    ))

export type ToClient =
  | { messagetype: 'ping' }
  | { messagetype: 'connectionId'; id: string }
  | SentTo<Prompts, 'sync'>
  | (SentTo<Pushes, 'push'> & { action?: 'create' | 'update' | 'delete' | 'activate'; user?: User })
  | SentTo<Broadcasts, 'broadcast'>
  | { messagetype: 'error'; incomingMessage: object; error: ErrorRecord }

type SentTo<Models, Kind extends string> = {
  [Name in keyof Models]: { messagetype: Kind; modelName: Name } & Models[Name]
}[keyof Models]

/** Something is outdated: the client loads it anew. */
export interface Prompts {
  entries: { listIdentifier: number }
  elements: { listIdentifier: number }
  /** What entries of this list refer to in others has come into sight, or has left it. None of them has changed. */
  references: { listIdentifier: number }
  'recurrence-rules': { listIdentifier: number }
  activities: { listIdentifier: number } | { workspaceIdentifier: number }
  organization: { organizationId: number }
  accesses: object
  automations: object
  meetings: object
  me: object
  workspaces: object
}

/** Records themselves. */
export interface Pushes {
  lists: { data: List }
  workspace: { data: Workspace }
  'categories-sort-order': { data: CategorySortOrder }
  document: { data: { workspaceId: number; update: Uint8Array } }
  documentStateVectors: { data: StateVectors }
}

/** What one person lets the others know at once, such as that they are typing. Never sent back to the sender. */
export interface Broadcasts {
  workspace: { workspaceId: number; data: object }
  list: { listId: number; data: object }
  entry: { listId: number; listEntryUuid: string; data: object }
  documentAwareness: { data: { workspaceId: number; update: Uint8Array } }
}

/** What clients push. */
export interface ClientPushes {
  /** What the server turned out to lack. What people type is an action. */
  document: { data: { workspaceId: number; update: Uint8Array } }
  documentAwareness: { data: { workspaceId: number; update: Uint8Array } }
  documentStateVectors: { data: StateVectors }
}
/** In one message of a client. Documents that it doesn't name are sent to it whole. */
export const maxStateVectors = 10_000

/** What one side has of each document; the other sends what is missing. */
export interface StateVectors {
  stateVectors: { workspaceId: number; stateVector: Uint8Array }[]
}

/** More are sent in several requests, or refused where they belong together. */
export const maxActionsAtOnce = 1000

const sentAction = {
  type: 'object',
  fields: { uuid: string, action: string, identifiers: anyJson, payload: { type: 'any' } },
} as const

export const socketRequests = requests({
  /**
   * Each action is `{ uuid, action, identifiers, payload }`. All or nothing, unless they are `isDivisible`: then one that
   * is refused takes no other with it, and is named in the answer.
   */
  'POST actions': {
    ...largeBody,
    isOpenToGuests: true,
    body: {
      actions: { type: 'array', items: sentAction, max: maxActionsAtOnce },
      isDivisible: { type: ['boolean', 'absent'] },
    },
    answer: type<{
      entriesPerList?: Record<number, ListEntry[]>
      lists?: List[]
      workspaces?: Workspace[]
      currentUser?: User
      refused?: { uuid: string; error: ErrorRecord }[]
      replaced?: (ReplacedInEntry | ReplacedName)[]
    }>(),
  },
})

declare module '#contract/define' {
  interface Requests extends SocketRequests {}
}
type SocketRequests = typeof socketRequests
