/**
 * Whatever people name and describe: of two names the later one stays, and whoever gives it hears of the other. The words of
 * two descriptions are joined.
 */
import { type Based, baseOf } from '#contract/base'

interface Words {
  name?: string | undefined
  description?: string | null | undefined
}

/** Whoever writes these has seen what stands there. */
export function withWordsSeen<Payload extends Based & Words>(held: Words | undefined, payload: Payload): Payload {
  const base = baseOf(payload)
  const written = (['name', 'description'] as const).filter(word => payload[word] !== undefined)
  if (!held || !written.length || base.undoes) return payload
  const seen = Object.fromEntries(written.map(word => [word, held[word] ?? null]))
  return { ...payload, base: { ...base, values: { ...seen, ...base.values } } }
}
