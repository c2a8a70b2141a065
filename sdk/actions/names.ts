/** Whatever people name: of two names the later one stays, and whoever gives it hears of the other. */
import { type Based, baseOf } from '#contract/base'

/** Whoever gives something another name has seen the one that it bears. */
export function withNameSeen<Payload extends Based & { name?: string | undefined }>(
  named: { name: string } | undefined,
  payload: Payload,
): Payload {
  const base = baseOf(payload)
  if (!named || payload.name === undefined || base.undoes) return payload
  return { ...payload, base: { ...base, values: { name: named.name, ...base.values } } }
}
