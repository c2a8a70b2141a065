/** Tells when the entries of lists have other files than before: what others attach or take away belongs into an open gallery. */
import { debounce } from 'es-toolkit'
import type { Observable, Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'

/** In milliseconds: several files are attached one by one. */
const restingTime = 500

const filesOf = (entry: Partial<ListEntry>): string =>
  Object.entries(entry)
    .flatMap(([key, value]) => (key.endsWith('_files') && Array.isArray(value) && value.length ? [key, ...value] : []))
    .join()

export function followFiles(scope: Scope, listIds$: Observable<readonly number[]>, onChange: () => void): void {
  const store = scope.service('TavrikStore')
  const changeSoon = debounce(onChange, restingTime)
  scope.own(changeSoon.cancel)
  /** By the uuids of entries that have changed: of others it is not known what they had. */
  const known = new Map<string, string>()
  function note(entry: ListEntry, files: string): void {
    if (known.get(entry.uuid) !== files) changeSoon()
    known.set(entry.uuid, files)
  }
  scope.follow(listIds$, (listIds, life) => {
    for (const listId of listIds) {
      const entries = store.entries({ listId })
      life.own(entries.onReloadNeeded(changeSoon))
      life.own(
        entries.subscribe(({ added = [], changed = [], removed = [] }) => {
          for (const entry of [...added, ...changed]) note(entry, filesOf(entry))
          for (const entry of removed) note(entry, '')
        }),
      )
    }
  })
}
