/** What a click in the text of a block means: a link, a picture or a table has its own use, all else begins to write. */
import {
  carryOut,
  getCaretPositionInRawTextForElement,
  peek,
  type Scope,
  TavrikTableEditorService,
  tavrikIsOnMobile,
} from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { showTaskTitles } from '#shared/notebook/save-text'
import type { OutlineController } from '../outline-controller'
import { uploadIntoBlock } from './paste'

/**
 * Matched with closest, so a click on something nested inside one of these, such as an icon in a
 * button, counts as well.
 */
const withOwnUse =
  'a, button, input, .tavrik-code-block--multiline, .tavrik-embed, [tavrik-outline-ignore-clicks-for-inline-edit]'

/**
 * Goes from the strongest claim on the click to the weakest: drags and handled events first, then
 * elements with their own use, tables, pictures of the block's files, and last the start of
 * writing. The block already being written is left to its field.
 */
export function pressText(scope: Scope, outline: OutlineController, entry: ListEntry, event: MouseEvent): void {
  const target = event.target as Element
  // Clicks made by keyboard or script have a detail of 0 and no cursor movement of their own, so
  // the last mouse movement must not rule them out.
  const isDrag = event.detail > 0 && scope.service('TavrikGlobalEventService').didCursorMoveDuringLastClick()
  if (isDrag || event.shiftKey || event.defaultPrevented) return
  if (peek(outline.writing.focused$) === entry.uuid || target.closest(withOwnUse)) return
  const table = target.closest('table')
  if (table) {
    if (peek(outline.canEdit$)) carryOut(editTable(scope, outline, entry, table, target))
    return
  }
  const image = target.closest('img')
  // A picture that is not among the files of this block gives undefined, and the click goes on to
  // begin writing.
  const file = image && findFile(scope, outline, entry, image)
  if (file) {
    event.preventDefault()
    carryOut(previewFile(scope, outline, entry, file))
    return
  }
  outline.startInlineEditForBlock({ listEntryUuid: entry.uuid, caretPosition: caretIn(outline, entry, target) })
}

/** The place in the text as it is written, with its marks. */
function caretIn(outline: OutlineController, entry: ListEntry, target: Element): number | undefined {
  const shown = target.closest('.tavrik-outline-view__text, .tavrik-outline-view__title')
  const element = shown?.querySelector('.tavrik-outline-view__row__text')
  const isInside = element?.contains(getSelection()?.anchorNode ?? null)
  if (!element || (!isInside && !tavrikIsOnMobile) || !isInside) return undefined
  const rawText = showTaskTitles(outline.textOf(entry), outline.context.findTaskTitle)
  return getCaretPositionInRawTextForElement({ element, rawText })
}

const filesOf = ({ notes }: OutlineController, entry: ListEntry) =>
  (entry[notes.keys.filesData] ?? []) as unknown as StoredFile[]

function findFile(scope: Scope, outline: OutlineController, entry: ListEntry, image: HTMLImageElement) {
  const shortId = scope.service('TavrikUrlService').getResourceIdFromUrl({ url: image.src, resource: 'files' })
  return shortId === undefined ? undefined : filesOf(outline, entry).find(file => String(file.shortId) === shortId)
}

async function previewFile(
  scope: Scope,
  outline: OutlineController,
  entry: ListEntry,
  file: StoredFile,
): Promise<void> {
  const service = scope.service('TavrikFileService')
  // This carryOut is the outline's and takes steps; it hides the imported one, which is given
  // promises.
  const { notes, steps, carryOut, textOf } = outline
  const addressOf = ({ shortId, listId }: StoredFile) =>
    service.imageUrl({ fileShortId: shortId, listId, relative: true })
  // The preview may stay open while the text changes, so each change applies to the text as it is
  // now, not to the entry that was clicked. A block that has gone is left alone.
  const rewrite = (change: (text: string) => string) => {
    const now = notes.get(entry.uuid)
    if (now) carryOut(steps().write(now.uuid, change(textOf(now))))
  }
  await service.openPreview({
    file,
    files: filesOf(outline, entry),
    entry,
    ...(peek(outline.canEdit$) && {
      async handleAnnotations({ file: annotated, original, filePreviewDialog }) {
        try {
          const [stored] = await uploadIntoBlock(scope, outline, entry.uuid, [annotated])
          // The new address comes from a function because a dollar sign in a plain replacement
          // string could be read as a pattern.
          if (stored) rewrite(text => text.replace(addressOf(original), () => addressOf(stored)))
        } finally {
          // The dialog closes even when the upload throws; the error still goes on to the caller.
          await filePreviewDialog.cancel()
        }
      },
    }),
    onDeleted(deleted) {
      const markdown = scope.service('MarkdownService').getMarkdownForInlineFile({ file: deleted })
      rewrite(text => text.replace(markdown, ''))
    },
  })
}

/** Its rows are lines of the text, which the rendered table names. */
async function editTable(
  scope: Scope,
  outline: OutlineController,
  entry: ListEntry,
  table: Element,
  target: Element,
): Promise<void> {
  const { notes, steps, carryOut, textOf } = outline
  // A missing attribute must become NaN: Number(null) would be 0 and pass for the first line.
  const [start, end] = ['data-start-line', 'data-end-line'].map(name => Number(table.getAttribute(name) ?? Number.NaN))
  if (start === undefined || end === undefined || !Number.isInteger(start) || !Number.isInteger(end)) return
  const cell = target.closest('td, th')
  const row = cell?.closest('tr')
  const placeOf = (element: Element | null | undefined) =>
    [...(element?.parentElement?.children ?? [])].indexOf(element as Element)
  const hasHead = [...table.querySelectorAll('th')].some(head => head.textContent?.trim())
  // Body rows are counted within their own section, so a head that has text adds one: the first
  // body row is 1 below such a head, and 0 when the head is blank.
  const rowIndex = Math.max(0, placeOf(row)) + (hasHead && cell?.localName === 'td' ? 1 : 0)
  // Moves with each save, since the shortcut can save repeatedly while the editor is open. With
  // start 2 and end 5, saving four lines sets it to 6, so the next save replaces exactly those
  // four.
  let endLine = end
  const save = (markdownTable: string | null) => {
    const now = notes.get(entry.uuid)
    if (!now) return
    const lines = textOf(now).split('\n')
    // Null takes the table out. Empty parts are dropped, else a table on the first line would get
    // a line break before it.
    const parts = [lines.slice(0, start).join('\n'), markdownTable ?? '', lines.slice(endLine).join('\n')]
    endLine = start + (markdownTable ? markdownTable.split('\n').length : 0)
    carryOut(steps().write(now.uuid, parts.filter(Boolean).join('\n')))
  }
  const markdownTable = textOf(entry).split('\n').slice(start, end).join('\n')
  const edited = await TavrikTableEditorService.modifyMarkdownTable(scope, {
    markdownTable,
    initialCell: { rowIndex, columnIndex: Math.max(0, placeOf(cell)) },
    onSaveShortcut: save,
  })
  save(edited)
}
