/**
 * Copies have uuids of their own. Wherever one copied thing names another, in a key, a value or a formula, it names the
 * copy.
 */
import { createUUID } from '#shared/utils/random'

const anyUuid = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/gi

export class Renaming {
  readonly #uuids = new Map<string, string>()

  add(uuid: string, copy: string = createUUID()): void {
    this.#uuids.set(uuid, copy)
  }
  has(uuid: string | undefined): boolean {
    return this.#uuids.has(uuid ?? '')
  }
  of(uuid: string): string {
    return this.#uuids.get(uuid) ?? uuid
  }
  /** A deep copy. */
  apply<T extends object>(value: T): T {
    return JSON.parse(JSON.stringify(value).replace(anyUuid, uuid => this.of(uuid)))
  }
}
