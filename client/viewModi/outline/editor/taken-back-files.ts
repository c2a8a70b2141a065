import { carryOut, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { filePath } from '#contract/file-path'
import type { StoredFile } from '#contract/files'
import type { Notes } from '../notes/notes'

const addresses = new RegExp(`${filePath('')}[\\w-]+`, 'g')
const addressesIn = (text: string): readonly string[] => text.match(addresses) ?? []

/**
 * Files lie with the block into whose text somebody has put them. What they took back before they left it is shown nowhere,
 * so it leaves the block as well: else everybody could go on opening it.
 */
export function followTakenBackFiles(scope: Scope, notes: Notes) {
  const store = scope.service('TavrikStore')
  // Its keys are known once its fields are.
  const textOf = (uuid: string) => notes.get(uuid)?.[notes.keys.text] ?? ''
  let atFirst: readonly string[] = []
  const inserted = new Set<string>()

  async function takeOut(uuid: string, takenBack: readonly string[]): Promise<void> {
    const elementUuid = notes.elements.filesElement?.uuid
    if (elementUuid === undefined) return
    await notes.whenSent()
    const block = store.entry({ listId: notes.listId, uuid })
    const files = (notes.get(uuid)?.[notes.keys.filesData] ?? []) as unknown as StoredFile[]
    for (const { id: fileId, shortId } of files)
      if ([fileId, shortId].some(allId => takenBack.includes(filePath(allId))))
        await store.dispatch(block.deprecateFile({ fileId, elementUuid }), { addToUndoStack: false })
  }
  return {
    begin(uuid: string): void {
      atFirst = addressesIn(textOf(uuid))
      inserted.clear()
    },
    note(text: string): void {
      for (const address of addressesIn(text)) if (!atFirst.includes(address)) inserted.add(address)
    },
    /** `blocks`: a part of the text may have gone to another one. */
    end(uuid: string, blocks: readonly ListEntry[]): void {
      if (!inserted.size) return
      const shown = new Set([uuid, ...blocks.map(block => block.uuid)].flatMap(each => addressesIn(textOf(each))))
      const takenBack = [...inserted].filter(address => !shown.has(address))
      if (takenBack.length) carryOut(takeOut(uuid, takenBack))
    },
  }
}
