/** What the areas say about their actions, for those who carry out any of them. */
import type { ActionName } from '#contract/define'
import type { ChangedEntry, QueuedAction } from '#contract/store'
import { type ErrorRecord, TavrikError } from '#shared/errors/errors'
import type { AnyAction, Data, DataState, DataStep, ErrorMessage, SaveCall } from '../interfaces'
import type { describeChange } from './describe-change'
import type { joinRun } from './join-run'
import type { findNotices } from './notices'

/** An action as those see it who carry out any of them. */
export interface AnyActed {
  identifiers: object
  payload: unknown
  timestamp: string
  uuid: string
  about?: ChangedEntry | undefined
}
/** `ActionHandler` for the same eyes. */
export interface AnyHandler {
  optimistic?(step: DataStep, action: AnyActed): void
  isOptimisticUpdatePossible?(data: Data, action: AnyActed): boolean
  optimisticServerResponse?(data: Data, action: AnyActed): unknown
  save(
    call: AnyActed &
      Pick<SaveCall<ActionName>, 'data' | 'ask' | 'askQuietly' | 'noteReplaced'> & {
        updatePayload(payload: unknown): Promise<void>
      },
  ): Promise<unknown>
  merge?(step: DataStep, result: unknown, action: AnyActed): void
  loadMissing?(action: AnyActed): Promise<unknown>
  narrow?(data: Data, action: AnyActed): unknown
  getUndoAction?(data: DataState, action: AnyActed): AnyAction | AnyAction[] | null
  isReplacedByLater?: boolean | 'wholly'
  getErrorMessage?(data: Data, action: AnyActed, error: ErrorRecord): ErrorMessage
  readTyped?(action: AnyActed): Promise<string>
}
export interface Handlers {
  /** Only after `load`. */
  get(name: string): AnyHandler | undefined
  /** Rejects as not available offline where their file did not come. */
  load(): Promise<void>
  /** Also only then: no queue needs it before, and signing in does not wait for it. */
  joinRun: typeof joinRun
  describeChange: typeof describeChange
  findNotices: typeof findNotices
}

/**
 * Carries out what no area knows, such as a change that an earlier version left: it fails, and holds up nothing else.
 */
export const nobody: AnyHandler = {
  save: async () => Promise.reject(new TavrikError('NOT_FOUND', 'Nobody carries out this action')),
}

export const actedOf = ({ identifiers, payload, timestamp, uuid, about }: QueuedAction): AnyActed => ({
  identifiers,
  payload,
  timestamp,
  uuid,
  about,
})

export const canBeShown = (handler: AnyHandler, data: Data, action: QueuedAction): boolean =>
  Boolean(handler.optimistic) && handler.isOptimisticUpdatePossible?.(data, actedOf(action)) !== false
