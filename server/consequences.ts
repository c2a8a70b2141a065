import type { ActionObject } from '#contract/define'
import type { User } from '#contract/users'
import type { ResourceChange } from './action'
import type { Caller, Database, Runtime, Tell } from './runtime'

export type Cause = ActionObject & {
  /** By which its client knows the write. */
  uuid?: string | undefined
  /** It goes on with what a commit before has begun: that is told once. */
  isContinued?: boolean | undefined
}

export interface Consequence {
  runtime: Runtime
  database: Database
  /** Everything that one request changed, in order. */
  changes: readonly ResourceChange[]
  /** Who changed it; nobody for a guest. */
  user: User | undefined
  caller: Caller
  now: string
  /** The action that made a change: it tells many at once from single ones, and a copy from what is new. */
  causeOf(change: ResourceChange): Cause | undefined
}

export interface Consequences {
  /**
   * In the same commit: records that must be there exactly when the change is, such as history and notifications.
   * Returns its own changes.
   */
  record?(what: Consequence): ResourceChange[]
  /** Likewise, before all others: what changes who may do what, since the others follow that, too. */
  recordFirst?(what: Consequence): ResourceChange[]
  /** In the same commit, when all that follows is recorded: work that is due because of any of it. */
  schedule?(what: Consequence): void
  /**
   * After `recordFirst`: what must hold at the end of any write, whichever requests led there. It compares the changes
   * with what was before them, changes nothing, and throws where something doesn't hold. The whole write is refused then.
   */
  check?(what: Consequence): void
  /**
   * After the commit, before the answer: prompts, pushes, mails, webhooks. What takes long is begun here, not waited
   * for.
   */
  tell?(what: Consequence & { tell: Tell }): void
}

/** What follows from changes, whichever action made them. A file `<area>.consequences.ts` exports it as its default. */
export const defineConsequences = (consequences: Consequences): Consequences => consequences
