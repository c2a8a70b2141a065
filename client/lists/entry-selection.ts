/**
 * Which entries of a list are selected. "All" is a flag with exceptions, so that it also means those that are not
 * loaded.
 */
export interface EntrySelection {
  isAll: boolean
  /** The selected ones; with the flag those that are left out. */
  uuids: ReadonlySet<string>
}

export const noSelection: EntrySelection = { isAll: false, uuids: new Set() }
export const everything: EntrySelection = { isAll: true, uuids: new Set() }

export const isSelected = ({ isAll, uuids }: EntrySelection, uuid: string): boolean => uuids.has(uuid) !== isAll
export const countSelected = ({ isAll, uuids }: EntrySelection, total: number): number =>
  isAll ? total - uuids.size : uuids.size

export function toggle(selection: EntrySelection, ...toggled: readonly string[]): EntrySelection {
  const uuids = new Set(selection.uuids)
  for (const uuid of toggled) if (!uuids.delete(uuid)) uuids.add(uuid)
  return { isAll: selection.isAll, uuids }
}
