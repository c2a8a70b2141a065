/** Several areas may offer an accessor of one name, such as `list`: whoever calls it gets what all of them have. */
import type { AllOf } from '#contract/define'

type Accessor = (...identifiers: never[]) => object
type NamesIn<Areas> = Areas extends unknown ? keyof Areas : never
type AreaMember<Areas, Name extends PropertyKey> = Areas extends Record<Name, infer Member> ? Member : never
type One<Members> = [Members] extends [AllOf<Members>]
  ? Members
  : [Members] extends [(...identifiers: infer Identifiers) => infer Parts]
    ? (...identifiers: Identifiers) => AllOf<Parts>
    : never
export type Joined<Areas> = { [Name in NamesIn<Areas>]: One<AreaMember<Areas, Name>> }

export function joinAccessors(areas: readonly object[]): object {
  const joined: Record<string, Accessor> = {}
  for (const [name, member] of areas.flatMap(area => Object.entries(area) as [string, Accessor][])) {
    const other = joined[name]
    joined[name] = other ? (...identifiers) => ({ ...other(...identifiers), ...member(...identifiers) }) : member
  }
  return joined
}
