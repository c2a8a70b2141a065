import { type Scope, text } from '#client/core'
import type { Checklist, ListEntry } from '#contract/entries'
import { createUUID } from '#shared/utils/random'
import { addChecklist } from './plan'

type Entry = Pick<ListEntry, 'listId' | 'uuid' | 'checklists'>

export const newChecklist = (): Checklist => ({
  uuid: createUUID(),
  name: text('DETAILS_VIEW.CHECKLIST.DEFAULT_NAME'),
  items: [],
  shouldCheckedItemsBeHidden: false,
})

/** By entry: what the last change made, until the entry shows it. Whoever types fast is ahead of that. */
const underWay = new Map<string, Checklist[]>()

/** With the checklists that it was made from, so that nobody's tick is undone. */
export async function changeChecklists(
  scope: Scope,
  { listId, uuid, checklists = [] }: Entry,
  change: (checklists: readonly Checklist[]) => Checklist[],
): Promise<void> {
  const store = scope.service('TavrikStore')
  const seen = underWay.get(uuid) ?? [...checklists]
  const changed = change(seen)
  underWay.set(uuid, changed)
  try {
    await store.dispatch(store.entry({ listId, uuid }).updateChecklists({ checklists: changed, seen }))
  } finally {
    if (underWay.get(uuid) === changed) underWay.delete(uuid)
  }
}

/** The line for its first item has the focus then. */
export async function createChecklist(scope: Scope, entry: Entry): Promise<void> {
  const checklist = newChecklist()
  await changeChecklists(scope, entry, addChecklist(checklist))
  scope.after(0, () => {
    const line = document.querySelector<HTMLInputElement>(
      `[tavrik-entry-details-checklist="${checklist.uuid}"] .tavrik-entry-details-checklist-new-item`,
    )
    line?.scrollIntoView({ block: 'center' })
    line?.focus({ preventScroll: true })
  })
}
