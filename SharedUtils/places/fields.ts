/** What an update makes of a list or workspace, in the store as on the server. */
import { pick, pickBy } from 'es-toolkit'

interface Given {
  name?: string
  settings?: object
}
type Described = Readonly<Record<string, unknown>>
export type Applied<Fields> = Omit<Fields, 'settings'> & { settings?: Record<string, unknown> }

const onlyDescribed = <Fields extends Given>(described: Described, given: Fields) =>
  pickBy(pick(given, Object.keys(described) as (keyof Fields)[]), value => value !== undefined) as Fields

/** Only the described fields count. Settings keep the keys that nobody speaks of. */
export const givenValues = <Fields extends Given>(
  described: Described,
  given: Fields,
  before?: Given,
): Applied<Fields> =>
  ({
    ...onlyDescribed(described, given),
    ...(given.name !== undefined && { name: given.name.trim() }),
    ...(given.settings && { settings: { ...before?.settings, ...given.settings } }),
  }) as Applied<Fields>

/** What takes the update back. What was not there before is switched off, since no update takes a key away. */
export function formerValues<Fields extends Given>(described: Described, given: Fields, before: Given): Fields {
  const formerOf = (now: object, then: object = {}) =>
    Object.fromEntries(Object.keys(now).map(key => [key, (then as Described)[key] ?? null]))
  return {
    ...formerOf(onlyDescribed(described, given), before),
    ...(given.settings && { settings: formerOf(given.settings, before.settings) }),
  } as Fields
}
