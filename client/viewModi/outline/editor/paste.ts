/** What is pasted into a block: files, a list that becomes blocks, or text. */
import { carryOut, type Scope, text } from '#client/core'
import { MultilineTextService } from '#client/rich-text'
import { findMarkdown } from '#client/rich-text/clipboard'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { writeBulletsAsTyped } from '#shared/text/pasted-lines'
import { type CopiedBlocks, readCopiedBlocks } from '../copy-blocks'
import type { OutlineController } from '../outline-controller'
import { replaceRange } from './text-edits'

/** Stores files with a block, and answers with how a text shows them. */
export async function uploadIntoBlock(
  scope: Scope,
  { notes, listId }: OutlineController,
  uuid: string,
  files: readonly File[],
): Promise<StoredFile[]> {
  const element = notes.elements.filesElement
  if (!element) throw new Error('The notebook has no field for files')
  // A new block may still be on its way.
  await notes.whenSent()
  const stored = await scope.service('TavrikFileUploadService').uploadFilesForEntry({
    listId,
    entryUUID: uuid,
    elementUUID: element.uuid,
    files,
    showToast: true,
    manualErrorHandling: false,
    returnUploadedFiles: true,
  })
  return stored.slice(-files.length)
}

export function pasteInto(scope: Scope, outline: OutlineController, event: ClipboardEvent): void {
  const { clipboardData } = event
  const uuid = outline.writing.focused$.getValue()
  if (!clipboardData || uuid === null) return
  event.preventDefault()
  const files = [...clipboardData.files]
  const isOfFiles = files.length > 0 && !scope.service('TavrikFileService').shouldPastedFilesBeIgnored(clipboardData)
  // People may write on, or elsewhere, while it is read and stored.
  if (isOfFiles) carryOut(pasteFiles(scope, outline, uuid, files))
  else carryOut(pasteText(scope, outline, uuid, clipboardData))
}

async function pasteFiles(scope: Scope, outline: OutlineController, uuid: string, files: File[]): Promise<void> {
  const markdown = scope.service('MarkdownService')
  const stored = await uploadIntoBlock(scope, outline, uuid, files)
  insertLate(outline, uuid, stored.map(file => markdown.getMarkdownForInlineFile({ file })).join('\n'))
}

async function pasteText(
  scope: Scope,
  outline: OutlineController,
  uuid: string,
  clipboardData: DataTransfer,
): Promise<void> {
  const { writing, take, steps } = outline
  const { isMultiline, isMultilineWithListIndicators, getTextAndIndentationPerLine } = MultilineTextService
  const copied = isMultiline(writing.read().text) ? undefined : readCopiedBlocks(clipboardData)
  if (copied) return pasteBlocks(outline, copied)
  const markdown = scope.service('MarkdownService')
  // At once wherever that can be: the next key may follow in a millisecond.
  const pasted = findMarkdown(clipboardData) ?? (await markdown.extractMarkdownFromClipboard(clipboardData))
  const list = writeBulletsAsTyped(pasted)
  if (!isMultiline(writing.read().text) && isMultilineWithListIndicators(list)) {
    const lines = getTextAndIndentationPerLine({ text: widenIndentation(list) })
    take(({ root }, written) => steps().paste(root, written, lines))
    return
  }
  if (!/\]\(data:image\//i.test(pasted)) {
    insertLate(outline, uuid, pasted)
    return
  }
  const uploadFile = async (file: File) => {
    const [stored] = await uploadIntoBlock(scope, outline, uuid, [file])
    if (!stored) throw new Error(text('STORE.ERROR_MESSAGES.UPLOAD_FILE_FAILED', { file: file.name }))
    return stored
  }
  insertLate(outline, uuid, await markdown.uploadAndReplaceInlinedImages({ text: pasted, uploadFile }))
}

/** Where somebody writes, or behind the block that is given. What was cut comes back itself, as long as it is archived. */
export function pasteBlocks(outline: OutlineController, { listId, cutUuids, lines }: CopiedBlocks, behind?: ListEntry) {
  const { notes, take, steps, textOf } = outline
  const canComeBack = listId === outline.listId && cutUuids.length > 0 && cutUuids.every(notes.isArchived)
  take(({ root }, written) => {
    const place = behind ? { uuid: behind.uuid, text: textOf(behind), caret: 0 } : written
    return canComeBack ? steps().bringBack(root, place, cutUuids) : steps().paste(root, place, lines)
  })
}

/** Many lists go in by two or three blanks. Read by levels of four, their tree would fall together. */
function widenIndentation(list: string): string {
  const step = Math.min(...[...list.matchAll(/^( +)[*+-]\s/gm)].map(([, blanks = '']) => blanks.length))
  const isNarrow = step > 1 && step < 4 && !list.startsWith(' ')
  return isNarrow ? list.replace(/^ +(?=[*+-]\s)/gm, blanks => ' '.repeat(Math.round(blanks.length / step) * 4)) : list
}

/** At the caret, or behind the text of a block that nobody writes any more. */
export function insertLate(outline: OutlineController, uuid: string, words: string): void {
  const { writing, notes, steps } = outline
  if (writing.focused$.getValue() === uuid) {
    const now = writing.read()
    writing.edit(replaceRange(now, now.start, now.end, words))
    return
  }
  const entry = notes.get(uuid)
  if (entry) outline.carryOut(steps().write(uuid, [outline.textOf(entry), words].filter(Boolean).join(' ')))
}
