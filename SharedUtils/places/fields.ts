/** What an update makes of a list or workspace, in the store as on the server. */
import { pick, pickBy } from 'es-toolkit'

interface Input {
  name?: string
  settings?: object
}
type FieldDescriptions = Readonly<Record<string, unknown>>
export type AppliedFields<Fields> = Omit<Fields, 'settings'> & { settings?: Record<string, unknown> }

const onlyDescribed = <Fields extends Input>(described: FieldDescriptions, given: Fields) =>
  pickBy(pick(given, Object.keys(described) as (keyof Fields)[]), value => value !== undefined) as Fields

/** Only the described fields count. Settings keep the keys that nobody speaks of. */
export const givenValues = <Fields extends Input>(
  described: FieldDescriptions,
  given: Fields,
  before?: Input,
): AppliedFields<Fields> =>
  ({
    ...onlyDescribed(described, given),
    ...(given.name !== undefined && { name: given.name.trim() }),
    ...(given.settings && { settings: { ...before?.settings, ...given.settings } }),
  }) as AppliedFields<Fields>

/** What takes the update back. What was not there before is switched off, since no update takes a key away. */
export function formerValues<Fields extends Input>(described: FieldDescriptions, given: Fields, before: Input): Fields {
  const formerOf = (now: object, then: object = {}) =>
    Object.fromEntries(Object.keys(now).map(key => [key, (then as FieldDescriptions)[key] ?? null]))
  return {
    ...formerOf(onlyDescribed(described, given), before),
    ...(given.settings && { settings: formerOf(given.settings, before.settings) }),
  } as Fields
}
