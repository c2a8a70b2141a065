/** What an update makes of a list or workspace, in the store as on the server. */
import { pick, pickBy } from 'es-toolkit'
import { type Based, baseOf } from '#contract/base'
import { mergeValues } from '../utils/merge'

interface Input {
  name?: string
  settings?: object
}
type FieldDescriptions = Readonly<Record<string, unknown>>
export type AppliedFields<Fields> = Omit<Fields, 'settings'> & { settings?: Record<string, unknown> }

const onlyDescribed = <Fields extends Input>(described: FieldDescriptions, given: Fields) =>
  pickBy(pick(given, Object.keys(described) as (keyof Fields)[]), value => value !== undefined) as Fields

/** Only the described fields count. Settings keep the keys that nobody speaks of, and an undo what others have written. */
export function givenValues<Fields extends Input>(
  described: FieldDescriptions,
  given: Fields,
  before?: Input,
): AppliedFields<Fields> {
  const trimmed = { ...onlyDescribed(described, given), ...(given.name !== undefined && { name: given.name.trim() }) }
  const values = before ? mergeValues(before, trimmed, baseOf(given)) : trimmed
  return {
    ...values,
    ...(values.settings && { settings: { ...before?.settings, ...values.settings } }),
  } as AppliedFields<Fields>
}

/** What takes the update back. What was not there before is switched off, since no update takes a key away. */
export function formerValues<Fields extends Input>(
  described: FieldDescriptions,
  given: Fields,
  before: Input,
): Fields & Based {
  const formerOf = (now: object, then: object = {}) =>
    Object.fromEntries(Object.keys(now).map(key => [key, (then as FieldDescriptions)[key] ?? null]))
  return {
    ...formerOf(onlyDescribed(described, given), before),
    ...(given.settings && { settings: formerOf(given.settings, before.settings) }),
    base: { values: givenValues(described, given), undoes: 'step' },
  } as unknown as Fields & Based
}
