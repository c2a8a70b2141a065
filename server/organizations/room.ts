import { TavrikError } from '#shared/errors/errors'

/** In bytes, of all rules or all formulas of one organization: everybody in it has them gone through. */
const maxHeldBytes = 5_000_000
const usualBytes = 20_000

interface StoredBytes {
  /** Of all records, with what this one has until now. */
  held: number
  /** Zero for a new one. */
  before: number
  after: number
}
/** Where they have held more since before there was a bound, each can still be changed within its usual length. */
export function requireRoom({ held, before, after }: StoredBytes): void {
  const wasTooMuch = held > maxHeldBytes && before > 0
  if (held - before + after <= maxHeldBytes || after <= before || (wasTooMuch && after <= usualBytes)) return
  throw new TavrikError('API_LIMIT_EXCEEDED', 'The automations or formulas of this organization hold too much together')
}
