/** Of two names for one thing the later one stays. Whoever gives it hears of the other, where they had not seen that. */
import { type Based, baseOf } from '#contract/base'
import type { Renamed } from '#contract/lists'

interface NamedRecord {
  name: string
}

export function findReplacedName(change: Based, before: NamedRecord, after: NamedRecord): Renamed {
  const { values, undoes } = baseOf<Partial<NamedRecord>>(change)
  const isUnseen = !undoes && values?.name !== undefined && ![values.name.trim(), after.name].includes(before.name)
  return isUnseen ? { replacedName: before.name } : {}
}

export const withReplacedName = <Done extends { result: NamedRecord }>(
  change: Based,
  before: NamedRecord,
  done: Done,
): Done & { result: Renamed } => ({
  ...done,
  result: { ...done.result, ...findReplacedName(change, before, done.result) },
})
