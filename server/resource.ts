import type { IdentifiersFor, ResourceName, Resources } from '#contract/define'
import type { Caller, Database } from './runtime'

export interface Resource<Name extends ResourceName = ResourceName> {
  name: Name
  /** The record as this caller may see it now. Repeated writes and batches answer with it. */
  read(from: { database: Database; caller: Caller }, identifiers: IdentifiersFor<Name>): Resources[Name] | undefined
  /** The same for many that are read without a pause: what they have in common is looked up once. */
  openReader?(from: {
    database: Database
    caller: Caller
  }): (identifiers: IdentifiersFor<Name>) => Resources[Name] | undefined
  /** Who may hear of the record: asked once for each message, and the answer for each listener. Without it, nobody. */
  viewers?(from: { database: Database }, identifiers: IdentifiersFor<Name>): (caller: Caller) => boolean
}

/** What the server must know of one kind of record. A file `<name>.resource.ts` exports it as its default. */
export const defineResource = <Name extends ResourceName>(
  name: Name,
  resource: Omit<Resource<Name>, 'name'>,
): Resource<Name> => ({ name, ...resource })
