/**
 * Whoever changes a value twice has their own first change before them at the second. Where the first leaves the queue and
 * never reached the server, the second begins with what stood there before both: else the server would take the older value
 * for a colleague's, and join the two.
 */
import { isEqual } from 'es-toolkit'
import { baseOf } from '#contract/base'
import type { QueuedAction } from '#contract/store'

type Values = Record<string, unknown>
const payloadOf = ({ payload }: QueuedAction) => (payload ?? {}) as Values
const isAboutSame = (one: QueuedAction, other: QueuedAction) =>
  one.action === other.action && isEqual(one.identifiers, other.identifiers)

/** Answers with those that are other than before. */
export function withoutDroppedBase(
  queue: readonly QueuedAction[],
  dropped: readonly QueuedAction[],
): readonly QueuedAction[] {
  const gone = new Set(dropped)
  const places = new Map(queue.map(({ uuid }, place) => [uuid, place]))
  const placeOf = ({ uuid }: QueuedAction) => places.get(uuid) ?? 0
  const staying = queue.filter(action => !gone.has(action))
  const changed = new Map<string, QueuedAction>()
  // The latest first: what it began with may be what another one of them has written.
  for (const each of staying.length ? dropped.filter(({ wasSent }) => !wasSent).toReversed() : []) {
    const written = payloadOf(each)
    const later = staying.filter(action => placeOf(action) > placeOf(each) && isAboutSame(action, each))
    for (const [name, began] of Object.entries(baseOf<Values>(written).values ?? {})) {
      const next = later.find(action => name in payloadOf(action))
      if (!next) continue
      const payload = payloadOf(changed.get(next.uuid) ?? next)
      const base = baseOf<Values>(payload)
      if (!base.values || !(name in base.values) || !isEqual(base.values[name], written[name])) continue
      const values = { ...base.values, [name]: began }
      changed.set(next.uuid, { ...next, payload: { ...payload, base: { ...base, values } } } as unknown as QueuedAction)
    }
  }
  return [...changed.values()]
}
