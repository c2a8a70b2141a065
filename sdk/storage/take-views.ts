/**
 * How views, saved filters and recurrence rules that the server sent enter the confirmed data: record by record, so
 * that pages hear of each.
 */
import { isEqual } from 'es-toolkit'
import type { IdentifiersFor, Resources } from '#contract/define'
import type { Data, DataStep } from '../interfaces'
import { isOutdated } from './merge'

const collections = {
  VIEWS: { member: 'VIEW', key: 'uuid' },
  WORKSPACE_VIEWS: { member: 'WORKSPACE_VIEW', key: 'uuid' },
  USER_VIEWS: { member: 'USER_VIEW', key: 'uuid' },
  LIST_FILTERS: { member: 'LIST_FILTER', key: 'uuid' },
  RECURRENCE_RULES: { member: 'RECURRENCE_RULE', key: 'id' },
} as const
export type Collection = keyof typeof collections
export type MemberOf<Name extends Collection> = Resources[(typeof collections)[Name]['member']]
type AnyRecord = { uuid?: string; id?: number; updated_at?: string; deprecated_at?: string | null }

/** Those that are not archived; nothing where none were ever held. */
export function readLive<Name extends Collection>(
  data: Data,
  resource: Name,
  owner: IdentifiersFor<Name>,
): MemberOf<Name>[] | undefined {
  const held = data.get(resource, owner)
  return held && (Object.values(held) as MemberOf<Name>[]).filter(({ deprecated_at }) => !deprecated_at)
}

/** Some of them. Archived ones go. */
export function takeSome<Name extends Collection>(
  step: DataStep,
  resource: Name,
  owner: IdentifiersFor<Name>,
  records: readonly MemberOf<Name>[],
): void {
  const { member, key } = collections[resource as Collection]
  for (const record of records as readonly AnyRecord[]) {
    const identifiers = { ...(owner as object), [key]: record[key] } as never
    const held = step.get(member, identifiers) as AnyRecord | undefined
    const stays = held && (isOutdated(record, held) || isEqual(record, held))
    step.set(member, identifiers, (stays ? held : record.deprecated_at ? null : record) as never)
  }
}

/** All that there are: those that are missing go. */
export function takeAll<Name extends Collection>(
  step: DataStep,
  resource: Name,
  owner: IdentifiersFor<Name>,
  records: readonly MemberOf<Name>[],
): void {
  const { member, key } = collections[resource as Collection]
  const arrived = new Set((records as readonly AnyRecord[]).map(record => record[key]))
  for (const held of Object.values(step.get(resource, owner) ?? {}) as AnyRecord[]) {
    if (!arrived.has(held[key])) step.set(member, { ...(owner as object), [key]: held[key] } as never, null)
  }
  takeSome(step, resource, owner, records)
}
