/**
 * The data of the store as a value: a state never changes, a step makes the next one and shares whatever it leaves
 * alone.
 * Steps note what they did to which record: storage, events and kept results follow these notes and compare nothing.
 */
import type { IdentifiersFor, ResourceName, Resources } from '#contract/define'
import type { Data, DataStep, RecordChange } from '../interfaces'
import { EditedBuckets, EntryBuckets } from './entry-buckets'
import type { CellId, Cells, Identifiers, StorageLayout, StorageLayouts } from './layout'

const files = import.meta.glob<StorageLayouts>('./*.storage.ts', { eager: true, import: 'default' })
const places = new Map<string, StorageLayout>(Object.values(files).flatMap(file => Object.entries(file)))

export function placeOf(resource: string): StorageLayout {
  const place = places.get(resource)
  if (!place) throw new Error(`No place is described for ${resource}`)
  return place
}
export const allPlaces = (): ReadonlyMap<string, StorageLayout> => places

type CellsOfResource = ReadonlyMap<CellId, unknown>

export class State implements Data {
  static readonly empty = new State(new Map())
  readonly #resources: ReadonlyMap<ResourceName, CellsOfResource>

  constructor(resources: ReadonlyMap<ResourceName, CellsOfResource>) {
    this.#resources = resources
  }

  get<Name extends ResourceName>(resource: Name, identifiers: IdentifiersFor<Name>): Resources[Name] | undefined {
    return placeOf(resource).get(this, identifiers as Identifiers) as Resources[Name] | undefined
  }

  read(resource: ResourceName, cell: CellId): unknown {
    return this.#resources.get(resource)?.get(cell)
  }

  cells(resource: ResourceName): CellsOfResource {
    return this.#resources.get(resource) ?? new Map()
  }

  /** All of `write`, or nothing when it throws. The same state comes back when nothing was written. */
  change(write: (step: DataStep) => void): { state: State; changes: RecordChange[] } {
    const draft = new Draft(this)
    write(draft)
    return draft.finish(this.#resources)
  }
}

/** Whoever gets what a step has made so far can go on reading it: the step then leaves that as it is. */
class Draft implements DataStep, Cells {
  readonly #base: State
  #written = new Map<ResourceName, Map<CellId, unknown>>()
  #edited = new Map<number, EditedBuckets>()
  /** Records that nobody else has yet. */
  #own = new WeakSet<object>()
  #changes = new Map<string, RecordChange>()

  constructor(base: State) {
    this.#base = base
  }

  get<Name extends ResourceName>(resource: Name, identifiers: IdentifiersFor<Name>): Resources[Name] | undefined {
    const found = placeOf(resource).get(this, identifiers as Identifiers)
    if (typeof found === 'object' && found) this.#own.delete(found)
    return found as Resources[Name] | undefined
  }

  set<Name extends ResourceName>(
    resource: Name,
    identifiers: IdentifiersFor<Name>,
    value: Resources[Name] | null,
  ): void {
    const place = placeOf(resource)
    const before = place.get(this, identifiers as Identifiers) as Resources[Name] | undefined
    if (before === (value ?? undefined)) return
    place.set(this, identifiers as Identifiers, value)
    const after = place.get(this, identifiers as Identifiers) as Resources[Name] | undefined
    const key = keyOf(resource, identifiers as Identifiers)
    const noted = this.#changes.get(key)
    this.#changes.set(key, { resource, identifiers, before: noted ? noted.before : before, after } as RecordChange)
  }

  read(resource: ResourceName, cell: CellId): unknown {
    const cells = this.#written.get(resource)
    return cells?.has(cell) ? cells.get(cell) : this.#base.read(resource, cell)
  }

  write(resource: ResourceName, cell: CellId, value: unknown): void {
    const cells = this.#written.get(resource) ?? new Map<CellId, unknown>()
    this.#written.set(resource, cells.set(cell, value ?? undefined))
    if (resource === 'LIST_ENTRIES') this.#edited.delete(cell as number)
  }

  edit(listId: number): EditedBuckets {
    const edited =
      this.#edited.get(listId) ??
      new EditedBuckets((this.read('LIST_ENTRIES', listId) as EntryBuckets | undefined) ?? new EntryBuckets())
    if (!this.#edited.has(listId)) {
      this.write('LIST_ENTRIES', listId, edited)
      this.#edited.set(listId, edited)
    }
    return edited
  }

  editRecords(resource: ResourceName, cell: CellId): Record<string, unknown> {
    const present = this.read(resource, cell) as Record<string, unknown> | undefined
    if (present && this.#own.has(present)) return present
    const records = { ...present }
    this.#own.add(records)
    this.write(resource, cell, records)
    return records
  }

  finish(resources: ReadonlyMap<ResourceName, CellsOfResource>): { state: State; changes: RecordChange[] } {
    if (!this.#changes.size) return { state: this.#base, changes: [] }
    const next = new Map(resources)
    for (const [resource, written] of this.#written) {
      const cells = new Map(next.get(resource))
      for (const [cell, value] of written) value === undefined ? cells.delete(cell) : cells.set(cell, value)
      next.set(resource, cells)
    }
    return {
      state: new State(next),
      changes: [...this.#changes.values()].filter(({ before, after }) => before !== after),
    }
  }
}

/** Two steps, or two changes, mean the same record when these are equal. */
export function keyOf(resource: string, identifiers: Identifiers): string {
  const { listId, uuid } = identifiers
  // Nearly all of them are entries: their key is made without sorting names.
  if (resource === 'LIST_ENTRY') return `LIST_ENTRY-${listId}-${uuid}`
  const names = Object.keys(identifiers).sort()
  return [resource, ...names.map(name => identifiers[name])].join('-')
}
