import type { ClientPushes, ToClient } from '#contract/socket'
import type { Caller, Database, Runtime } from '../runtime'

export interface PushCall<Name extends keyof ClientPushes = keyof ClientPushes> {
  runtime: Runtime
  database: Database
  caller: Caller
  message: ClientPushes[Name]
  /** To this connection alone. */
  reply(message: ToClient): void
}

/** What clients push over the socket. A file `<area>.pushes.ts` exports it as its default. */
export type HandledPushes = { [Name in keyof ClientPushes]?: (call: PushCall<Name>) => void }
export const definePushes = (pushes: HandledPushes): HandledPushes => pushes
