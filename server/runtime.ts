/** What one running server has. Every call hands it on; `defineService` hangs further things on it. */

import type { DatabaseSync } from '@photostructure/sqlite'
import type { Access } from '#contract/accesses'
import type { ActionName, IdentifiersFor, IdentifiersOf, PayloadOf, ResourceName, ResultOf } from '#contract/define'
import type { answerHeaders, ToClient } from '#contract/socket'
import type { User } from '#contract/users'
import type { ResourceChange } from './action'

/**
 * The package exports the class as a value only. `prepare` keeps its statements: asking twice for the same text costs
 * nothing.
 */
export type Database = InstanceType<typeof DatabaseSync>

/** Who asks. Nobody in it: a guest, who sees what is public. */
export interface Caller {
  user?: User
  /** The session that the token stands for. */
  sessionId?: number
  /** The access whose password a guest has given. */
  accessUuid?: string
}

/** What the server asks about people. `accounts/index.ts` exports it as `accounts: Service<Accounts>`. */
export interface Accounts {
  /** Asked with every request and message, so a session that ended is noticed at once. */
  findCaller(token: string): Caller | undefined
  /** Opens a session for the sample account, and gives its token. */
  signInSample(): string
}

export interface Runtime {
  database: Database
  /** Where files lie. It goes with the server when the database lies in memory. */
  folder: string
  settings: ServerSettings
  /** The end of whatever was opened: timers, threads, connections. Ended in reverse order when the server stops. */
  own(end: () => unknown): void
  /** Acts outside of a request, as timers and automations do. Resolves after the commit. */
  actAs(caller: Caller): ActAlone
  writeAs(caller: Caller): Write
  tell: Tell
  /** Called when a commit failed: whatever was read since the one before may never have been. */
  onLoss(forget: () => void): void
}

export interface ServerSettings {
  /** The folder of the data, or `:memory:`. */
  data: string
  /** Where people find the server, as far as whoever started it has said. */
  origin?: string
  /** The folder of the built page. */
  client?: string
  /** Other machines reach this server. */
  isOpen?: boolean
  /** A proxy in front names the caller's address and protocol. */
  isBehindProxy?: boolean
  /** The files of a certificate and its key. */
  secure?: { cert: string; key: string }
}

/** Inside an action: part of the same transaction. */
export type Act = <Name extends ActionName>(
  action: Name,
  identifiers: IdentifiersOf<Name>,
  payload: PayloadOf<Name>,
) => ResultOf<Name>
/** Outside of one: a transaction of its own. What must succeed together is one action. */
export type ActAlone = <Name extends ActionName>(
  action: Name,
  identifiers: IdentifiersOf<Name>,
  payload: PayloadOf<Name>,
) => Promise<ResultOf<Name>>

/**
 * All or nothing, for what has no action of its own, such as signing in. It is carried out each time that it is asked,
 * unless `onRepeat` says what to answer when the same request comes again.
 */
export type Write = <T>(
  change: (step: { act: Act; now: string }) => { result: T; changes?: ResourceChange[] },
  options?: { onRepeat(): T },
) => Promise<T>

/** Speaks over the sockets. Who may hear is decided when a message goes out, by what holds then. */
export interface Tell {
  /** Whoever asked, beside the answer. Nobody, where the server acts by itself. */
  asker(header: keyof typeof answerHeaders, value: string): void
  /** Every connection of one person. */
  user(id: number, message: Message): void
  /** Every connection of those who may see this record. */
  viewers<Name extends ResourceName>(resource: Name, identifiers: IdentifiersFor<Name>, message: Message): void
  /**
   * Every connection that came into a list by this password or by its public link, also when that way is shut by now.
   */
  visitors(access: Pick<Access, 'uuid' | 'provider' | 'resourceId'>, message: ToClient): void
}
/** The same for all, or made for each listener, whose rights and app may differ. */
export type Message = ToClient | ((listener: Listener) => ToClient | undefined)
export interface Listener extends Caller {
  appType: string
}
