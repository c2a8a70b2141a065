/**
 * The names of an entry's values are longer than the values, and nearly all entries of a list have the same ones. So
 * they are stored once, as a form, and each entry as a list of values: a sixth of the room, and ten times as quick to
 * read.
 */
import type { ListEntry } from '#contract/entries'
import type { Database } from '../runtime'

export interface Form {
  id: number
  /** The names whose values are stored with the entry. */
  stored: readonly string[]
  /** All names. A copy takes the values without growing: such objects are small and quick. */
  empty: Readonly<Record<string, null>>
}

/**
 * What has a column of its own, and what an entry shows of people and categories: that is made when it is read, so that
 * nobody sees an old name.
 */
const elsewhere = new Set(['id', 'uuid', 'shortId', 'listId', 'sortOrder', 'updated_at', 'deprecated_at'])
const isStored = (name: string) => !elsewhere.has(name) && !/_(categories_sort|persons_sort|by_displayname)$/.test(name)

export class Forms {
  readonly #database: Database
  readonly #byNames = new Map<string, Form>()
  readonly #byId = new Map<number, Form>()
  #lastId = 0
  /** The next entry mostly has the same one. */
  #last: { form: Form; count: number } | undefined

  constructor(database: Database) {
    this.#database = database
  }

  #keep(id: number, joined: string): Form {
    const names = joined.split(',')
    const form = { id, stored: names.filter(isStored), empty: Object.fromEntries(names.map(name => [name, null])) }
    this.#byNames.set(joined, form)
    this.#byId.set(id, form)
    return form
  }

  get(id: number): Form {
    const known = this.#byId.get(id)
    if (known) return known
    const { names } = this.#database.prepare('SELECT names FROM entryForms WHERE id = ?').get(id) as { names: string }
    return this.#keep(id, names)
  }

  #isLast(entry: ListEntry): boolean {
    if (!this.#last) return false
    const { form, count } = this.#last
    let found = 0
    for (const name in entry) {
      if (entry[name as keyof ListEntry] === undefined) continue
      if (form.empty[name] === undefined) return false
      found++
    }
    return found === count
  }
  of(entry: ListEntry): Form {
    if (this.#last && this.#isLast(entry)) return this.#last.form
    const given = Object.keys(entry).filter(name => entry[name as keyof ListEntry] !== undefined)
    const names = given.sort().join()
    const form = this.#byNames.get(names) ?? this.#find(names)
    this.#last = { form, count: given.length }
    return form
  }
  #find(names: string): Form {
    const known = this.#database.prepare('SELECT id FROM entryForms WHERE names = ?').get(names) as
      | { id: number }
      | undefined
    if (known) return this.#keep(known.id, names)
    const { last } = this.#database.prepare('SELECT coalesce(MAX(id), 0) AS last FROM entryForms').get() as {
      last: number
    }
    // The number of a form that was taken back with its write is not given again: it is still known here.
    this.#lastId = Math.max(this.#lastId, last) + 1
    this.#database.prepare('INSERT INTO entryForms (id, names) VALUES (?, ?)').run(this.#lastId, names)
    return this.#keep(this.#lastId, names)
  }

  /** A write was taken back, and maybe forms with it. */
  forget(): void {
    this.#byNames.clear()
    this.#last = undefined
  }
}
