/** Notes which files entries name, in their fields for files and in their texts, once these are written. */
import { memoize } from 'es-toolkit'
import type { AllId } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { EntryOrigin } from '#shared/entries/data'
import { typeNameOf } from '#shared/entries/rules'
import { findAddressed, type HolderPart } from '../files/holder'
import { openHolding } from '../files/holds'
import type { WriteContext } from '../rights/rights'
import type { HeldList } from './held-lists'

interface EntryChange {
  before?: ListEntry | undefined
  after?: ListEntry | undefined
  origin?: EntryOrigin
}
/**
 * Checklists have no id, since no element of the list stands behind them, so they are matched by
 * part instead.
 */
interface NamingField {
  id?: number
  /** By which it holds them: the field's uuid. */
  part: string
  key: keyof ListEntry
  /**
   * Also gets undefined, when there was no entry before or the field is empty. Which function
   * stands here later decides whether the files count as attached.
   */
  findNamed(value: unknown): readonly AllId[]
}

/** What a formula has worked out was written by nobody. */
function findNamingFields({ elements }: HeldList): NamingField[] {
  const fields = elements.flatMap((element): NamingField[] => {
    const { id, uuid, formulaData } = element
    const type = typeNameOf(element)
    if (type === 'Files')
      return [{ id, part: uuid, key: `${uuid}_files`, findNamed: ids => (ids ?? []) as readonly number[] }]
    if (type === 'Link') return [{ id, part: uuid, key: `${uuid}_link`, findNamed: findAddressed }]
    return type === 'Textfield' && !formulaData
      ? [{ id, part: uuid, key: `${uuid}_text`, findNamed: findAddressed }]
      : []
  })
  return [...fields, { part: 'checklists', key: 'checklists', findNamed: findAddressed }]
}

/**
 * Compares each change field by field and notes what names files now or did before. All changes go
 * through one holding, settled once after the last of them.
 */
export function noteFilesOfEntries(
  writing: WriteContext,
  changes: readonly EntryChange[],
  { entries, isUndo }: { entries: (listId: number) => HeldList; isUndo: boolean },
): void {
  // Worked out once per list and call; findSource asks for the fields of the original's list
  // through it too.
  const fieldsOf = memoize((listId: number) => findNamingFields(entries(listId)))
  const holding = openHolding(writing, { isUndo })
  /** The field of the original from which the values have come. */
  const findSource = ({ id, part }: NamingField, { entry, fields }: EntryOrigin): HolderPart | undefined => {
    // The pairs lead from the original's field to the new one: with [12, 40], field 40 looks for
    // field 12 of the original.
    const fromId = [...fields].find(([, toId]) => toId === id)?.[0]
    const from = fieldsOf(entry.listId).find(field => (id === undefined ? field.part === part : field.id === fromId))
    return from && { holder: 'entries', holderId: entry.id as number, part: from.part }
  }
  for (const { before, after, origin } of changes) {
    if (!after) continue
    for (const field of fieldsOf(after.listId)) {
      const { part, key, findNamed } = field
      // Compared by identity, so an array built anew with the same ids is noted again.
      if (before?.[key] === after[key]) continue
      const names = findNamed(after[key])
      // A field that lost its last file must still be noted, with no names: [7] turned into []
      // goes on, while a text that named no file before or after is skipped.
      if (!names.length && !findNamed(before?.[key]).length) continue
      const { id: holderId, listId } = after as ListEntry & { id: number }
      const source = origin && findSource(field, origin)
      const sharesWords = findNamed === findAddressed
      holding.note({ holder: 'entries', holderId, part, listId, names, source, sharesWords, isAttached: !sharesWords })
    }
  }
  holding.settle()
}
