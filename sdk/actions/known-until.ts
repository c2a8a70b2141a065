import { type Based, baseOf } from '#contract/base'
import type { AnyAction, Collaborators, Data } from '../interfaces'

type ServerClock = Pick<Collaborators, 'tavrikFetch'>

/** Until when this device knew what others did in the list, by the server's clock. */
export const findKnownUntil = (data: Data, { tavrikFetch }: ServerClock, listId: number): string | undefined =>
  data.get('LIST_SYNCHRONIZATION', { listId })?.nextWatermark?.updated_at ?? tavrikFetch.lastAnswerTime()?.toISOString()

/** The same with the time until which its user knew the list. */
export function knowing<Payload extends Based>(
  data: Data,
  needed: ServerClock,
  listId: number,
  payload: Payload,
): Payload {
  const base = baseOf(payload)
  const until = base.until ?? findKnownUntil(data, needed, listId)
  return until ? { ...payload, base: { ...base, until } } : payload
}

/** Whoever takes values back leaves what others have decided on since these were written, not since the undo. */
export function knowingAsMade(data: Data, needed: ServerClock, undo: AnyAction): AnyAction {
  const { listId } = undo.identifiers as { listId?: number }
  const payload = (undo.payload ?? {}) as Based
  const { undoes, values } = baseOf(payload)
  const isOfValues = undoes && values && listId !== undefined
  return isOfValues ? ({ ...undo, payload: knowing(data, needed, listId, payload) } as AnyAction) : undo
}
