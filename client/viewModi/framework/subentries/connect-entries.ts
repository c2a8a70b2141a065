import type { Scope } from '#client/core'
import type { OpenEntries } from '#client/lists'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { subentryKeysOf } from '#shared/entries/subentry-paths'

/** The place behind all that a tree holds already. */
export function placeAtEnd(tree: readonly ListEntry[], element: Pick<ListElement, 'uuid'>) {
  const { connected, sortOrder } = subentryKeysOf(element)
  const last = tree.reduce((most, each) => Math.max(most, each[sortOrder] ?? 0), 0)
  return (further = 0): NewEntry => {
    const place: NewEntry = {}
    place[connected] = true
    place[sortOrder] = last + 1 + further
    return place
  }
}

/** Takes them into a tree, in their order: an imported list waits beside it as a whole. One undo takes all of it back. */
export async function connectEntries(
  scope: Scope,
  { showTogether }: Pick<OpenEntries, 'showTogether'>,
  entries: readonly ListEntry[],
  placeOf: ReturnType<typeof placeAtEnd>,
): Promise<void> {
  const store = scope.service('TavrikStore')
  await showTogether(() =>
    store.dispatchTogether(
      entries.map(({ listId, uuid }, index) => store.entry({ listId, uuid }).update(placeOf(index))),
      { isDivisible: true },
    ),
  )
}
