/** What becomes of an entry's checklists. Pure: items have no identity, so a change says which one it saw. */
import type { Checklist } from '#contract/entries'

export type ChecklistItem = Checklist['items'][number]
type Change = (checklists: readonly Checklist[]) => Checklist[]

/** The item as the user saw it. A colleague may have moved it meanwhile. */
export interface SeenItem {
  checklistUuid: string
  index: number
  text: string
}

const changeItems =
  (uuid: string, change: (items: readonly ChecklistItem[]) => ChecklistItem[]): Change =>
  checklists =>
    checklists.map(checklist =>
      checklist.uuid === uuid ? { ...checklist, items: change(checklist.items ?? []) } : checklist,
    )

/** Where it is now; -1 when it is gone. */
function findItem(items: readonly ChecklistItem[], { index, text }: SeenItem): number {
  return items[index]?.text === text ? index : items.findIndex(item => item.text === text)
}
const changeItem = (seen: SeenItem, change: (item: ChecklistItem) => ChecklistItem[]): Change =>
  changeItems(seen.checklistUuid, items => {
    const place = findItem(items, seen)
    return items.flatMap((item, index) => (index === place ? change(item) : item))
  })

export const addChecklist =
  (checklist: Checklist): Change =>
  checklists => [...checklists, checklist]
export const removeChecklist =
  (uuid: string): Change =>
  checklists =>
    checklists.filter(checklist => checklist.uuid !== uuid)
export const modifyChecklist =
  (uuid: string, modify: (checklist: Checklist) => Checklist): Change =>
  checklists =>
    checklists.map(checklist => (checklist.uuid === uuid ? modify(checklist) : checklist))

export const addItems = (uuid: string, texts: readonly string[]): Change =>
  changeItems(uuid, items => [...items, ...texts.map(text => ({ text, checked: false }))])
/** `isChecked`: what the user saw and pressed. Ticking what a colleague has ticked already changes nothing. */
export const tickItem = (seen: SeenItem, isChecked: boolean): Change =>
  changeItem(seen, item => [{ ...item, checked: isChecked }])
export const renameItem = (seen: SeenItem, text: string): Change => changeItem(seen, item => [{ ...item, text }])
export const removeItem = (seen: SeenItem): Change => changeItem(seen, () => [])

/** Within its checklist or into another one, right behind an item there; without one to the top. */
export const moveItem =
  (seen: SeenItem, toUuid: string, behind: Omit<SeenItem, 'checklistUuid'> | undefined): Change =>
  checklists => {
    const items = checklists.find(({ uuid }) => uuid === seen.checklistUuid)?.items ?? []
    const place = findItem(items, seen)
    const item = items[place]
    if (!item) return [...checklists]
    // The item leaves its own list first: those behind it move up.
    const hasMovedUp = behind !== undefined && toUuid === seen.checklistUuid && place < behind.index
    const insert = (others: readonly ChecklistItem[]) => {
      const before =
        behind &&
        findItem(others, { checklistUuid: toUuid, text: behind.text, index: behind.index - Number(hasMovedUp) })
      return others.toSpliced((before ?? -1) + 1, 0, item)
    }
    return changeItems(toUuid, insert)(removeItem(seen)(checklists))
  }

/** In percent. */
export function getProgress(checklists: readonly Pick<Checklist, 'items'>[]): number {
  const items = checklists.flatMap(checklist => checklist.items ?? [])
  return items.length ? Math.round((100 * items.filter(({ checked }) => checked).length) / items.length) : 0
}
