/** What is copied out of a document reads elsewhere as it does here, and comes back into the same document unchanged. */
import { Extension } from '@tiptap/core'
import { type Node as DocumentNode, Fragment, type Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { ClipboardService, isSafeAddress } from '#client/core'
import { writeLines } from '#client/rich-text/clipboard'
import { TextClipboard } from '#client/rich-text/typing'
import { writeColors } from './print/print-document'
import { writeBelowInserted } from './schema/pictures'

/** A document stores entries and files by their ids. Their names stand only on the page. */
function writeNames(copy: Element, content: Fragment, view: EditorView): void {
  const names = new Map<DocumentNode, string>()
  view.state.doc.descendants((node, position) => {
    if (node.type.name === 'badge') names.set(node, view.nodeDOM(position)?.textContent?.trim() ?? '')
  })
  const badges: DocumentNode[] = []
  content.descendants(node => void (node.type.name === 'badge' && badges.push(node)))
  for (const [index, element] of copy.querySelectorAll('[tavrik-document-editor-badge]').entries()) {
    const badge = badges[index]
    if (badge) element.textContent = names.get(badge) ?? ''
  }
}

function complete(copy: HTMLElement, content: Fragment, view: EditorView): void {
  writeNames(copy, content, view)
  for (const place of copy.querySelectorAll('[tavrik-document-editor-embed]')) {
    const line = document.createElement('p')
    const url = place.getAttribute('url') ?? ''
    line.append(isSafeAddress(url) ? Object.assign(document.createElement('a'), { href: url, textContent: url }) : url)
    place.replaceChildren(line)
  }
  // What colleagues said about a passage is not for whoever gets its words.
  for (const passage of copy.querySelectorAll('[data-message]')) passage.removeAttribute('data-message')
  for (const table of copy.querySelectorAll('table')) table.border = '1'
  writeColors(copy)
}

/** In larger tables each letter takes long to appear. */
const maxPastedCells = 1000
/** A spreadsheet as a table of words. Nothing where the clipboard holds anything else, or more than a document can bear. */
export function writePlainCells(clipboardData: DataTransfer): string | undefined {
  const sheet = ClipboardService.findSheet({ clipboardData })
  const cells = sheet?.querySelectorAll('td, th') ?? []
  if (!sheet || cells.length < 2 || cells.length > maxPastedCells) return undefined
  for (const cell of cells) {
    const lines = writeLines(cell).split('\n')
    cell.replaceChildren(...lines.map(line => Object.assign(document.createElement('p'), { textContent: line })))
    for (const name of cell.getAttributeNames()) if (!/^(col|row)span$/.test(name)) cell.removeAttribute(name)
  }
  return sheet.outerHTML
}

/** Notes hold their pictures in lines, where one at the beginning would leave an empty line behind. */
function freePictures(html: string): string {
  if (!html.includes('<img')) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const picture of body.querySelectorAll('p > img')) {
    const line = picture.parentElement
    if (line?.firstChild === picture) line.before(picture)
    if (!line?.hasChildNodes()) line?.remove()
  }
  return body.innerHTML
}

/**
 * Lines that are pasted directly before a heading stand above it. The editor would make a heading of the first one, and a plain
 * line of the heading: whoever was writing in it would go on in the other.
 */
function pasteAbove({ state, dispatch }: EditorView, { content }: Slice): boolean {
  const { selection, schema, tr } = state
  const { $head, empty } = selection
  const { paragraph } = schema.nodes
  const last = content.lastChild
  const isBeforeOther = empty && !$head.parentOffset && $head.parent.isTextblock && $head.parent.content.size > 0
  if (!isBeforeOther || $head.parent.type === paragraph || !last) return false
  const lines = content.content.slice(0, -1)
  if (!lines.length || [...lines, last].some(({ type }) => type !== paragraph)) return false
  const place = $head.before()
  const index = $head.index(-1)
  if (!$head.node(-1).canReplace(index, index, Fragment.from(lines))) return false
  tr.insert($head.pos, last.content).insert(place, lines)
  tr.setSelection(TextSelection.create(tr.doc, tr.mapping.map($head.pos)))
  dispatch(tr.scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'))
  return true
}

export const DocumentClipboard = Extension.create<{ documentUuid: string }>({
  name: 'documentClipboard',
  // A paste before a heading is not for the others.
  priority: 1000,
  addOptions: () => ({ documentUuid: '' }),
  addExtensions() {
    return [TextClipboard.configure({ origin: this.options.documentUuid, complete })]
  },
  addProseMirrorPlugins() {
    return [
      new Plugin({
        key: new PluginKey('documentClipboard'),
        props: { transformPastedHTML: freePictures, handlePaste: (view, _, slice) => pasteAbove(view, slice) },
        // A picture that was moved here is selected, and whoever goes on typing would replace it.
        appendTransaction(transactions, before, { tr }) {
          if (!transactions.some(change => change.getMeta('paste'))) return null
          writeBelowInserted(tr, before.selection)
          return tr.selectionSet ? tr : null
        },
      }),
    ]
  },
})
