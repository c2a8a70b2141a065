/** Reads any record as its caller may see it now, by what the areas' `*.resource.ts` say. */
import { memoize } from 'es-toolkit'
import { findIdentifiers, type ResourceName } from '#contract/define'
import type { ResourceChange } from '../action'
import type { Resource } from '../resource'
import type { Caller, Database } from '../runtime'

const files = import.meta.glob<Resource>('../**/*.resource.ts', { eager: true, import: 'default' })
export const resources = new Map<string, Resource>(Object.values(files).map(resource => [resource.name, resource]))

/** Names one record. */
export type RecordKey = readonly [resource: ResourceName, identifiers: object]

export function keyOf({ resource, before, after }: ResourceChange): RecordKey {
  const record = (after ?? before) as Record<string, unknown>
  return [resource, Object.fromEntries(Object.keys(findIdentifiers(resource)).map(name => [name, record[name]]))]
}

export function findResource(name: string): Resource {
  const resource = resources.get(name)
  if (!resource) throw new Error(`No file says how to read ${name}: write one with defineResource`)
  return resource
}

/** For one answer: nothing may change while it is put together. */
export function openRecords(from: { database: Database; caller: Caller }): (key: RecordKey) => unknown {
  const readerOf = memoize((name: ResourceName) => {
    const resource = findResource(name)
    return resource.openReader?.(from) ?? ((identifiers: never) => resource.read(from, identifiers))
  })
  return ([name, identifiers]) => readerOf(name)(identifiers as never)
}
