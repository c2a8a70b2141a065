/**
 * Which id the copy has for each id of the original: one for all that is copied together. Copies have ids of their own,
 * and wherever one copied thing names another, it names the copy.
 *
 * Uuids are found by themselves, in keys, values, formulas and texts. A number or a short id says nothing of what it
 * means: whoever has settings says where these stand (`ids-in-settings.ts`), and in texts they count in addresses only,
 * never among the words. Files are the same in both: they belong to all that names them.
 */
import type { AllId } from '#contract/define'
import { createUUID } from '#shared/utils/random'

export type TranslatedKind = 'list' | 'workspace' | 'field' | 'category' | 'view' | 'filter' | 'entry' | 'activity'
interface Ids {
  id?: number | null | undefined
  shortId?: string | null | undefined
}

const anyUuid = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/gi
/** The end of an address of a screen of ours: with a list, a folder, an entry or a view. */
const anyAddress = /\/[cfw]\/[^\s"'<>()\\\]]+/g

export class Translation {
  readonly #uuids = new Map<string, string>()
  readonly #ids = new Map<TranslatedKind, Map<AllId, AllId>>()

  /** Names a copy before there is one: others that are made before it may name it. */
  name(uuid: string, copy: string = createUUID()): void {
    this.#uuids.set(uuid, copy)
  }
  /** The uuid with which the copy is made, whether somebody has named it before or not. */
  make(uuid: string): string {
    if (!this.has(uuid)) this.name(uuid)
    return this.uuidOf(uuid)
  }
  /** The copy is there. */
  add(kind: TranslatedKind, original: Ids, copy: Ids): void {
    const ids = this.#ids.get(kind) ?? new Map<AllId, AllId>()
    this.#ids.set(kind, ids)
    if (original.id && copy.id) ids.set(original.id, copy.id)
    if (original.shortId && copy.shortId) ids.set(original.shortId, copy.shortId)
  }

  has(uuid: string | undefined): boolean {
    return this.#uuids.has(uuid ?? '')
  }
  uuidOf(uuid: string): string {
    return this.#uuids.get(uuid) ?? uuid
  }
  /** Of a number or a short id. */
  find<Id extends AllId>(kind: TranslatedKind, id: Id): Id | undefined {
    return this.#ids.get(kind)?.get(id) as Id | undefined
  }

  /** A deep copy that names the copies, by their uuids and in addresses. */
  apply<T>(value: T): T {
    if (value === undefined) return value
    const json = JSON.stringify(value)
      .replace(anyAddress, address => address.replace(/[\w-]+/g, part => this.#findPlace(part) ?? part))
      .replace(anyUuid, uuid => this.uuidOf(uuid))
    return JSON.parse(json)
  }
  #findPlace(shortId: string): string | undefined {
    for (const kind of ['list', 'entry', 'view', 'workspace'] as const) {
      const copy = this.find(kind, shortId)
      if (copy) return copy
    }
    return undefined
  }
}
