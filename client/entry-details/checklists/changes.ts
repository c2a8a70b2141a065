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

/** With the checklists that it was made from, so that nobody's tick is undone. */
export function changeChecklists(
  scope: Scope,
  { listId, uuid, checklists = [] }: Entry,
  change: (checklists: readonly Checklist[]) => Checklist[],
): Promise<unknown> {
  const store = scope.service('TavrikStore')
  return store.dispatch(
    store.entry({ listId, uuid }).updateChecklists({ checklists: change(checklists), seen: [...checklists] }),
  )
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
