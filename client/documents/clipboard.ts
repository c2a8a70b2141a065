/** What is copied out of a document reads elsewhere as it does here, and comes back into the same document unchanged. */
import { Extension } from '@tiptap/core'
import { DOMSerializer, type Node as DocumentNode, Fragment, type Schema, type Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { writeColors } from './print/print-document'
import { writeBelowInserted } from './schema/behaviour'

const originAttribute = 'data-copied-from'

/** Whether this was copied or cut out of that document. */
export const isCopyFrom = (documentUuid: string, data: DataTransfer): boolean =>
  [
    ...new DOMParser().parseFromString(data.getData('text/html'), 'text/html').querySelectorAll(`[${originAttribute}]`),
  ].some(element => element.getAttribute(originAttribute) === documentUuid)

type NameOf = (badge: DocumentNode) => string

/** A document stores entries and files by their ids. Their names stand only on the page. */
function readNames(view: EditorView): NameOf {
  const names = new Map<DocumentNode, string>()
  view.state.doc.descendants((node, position) => {
    if (node.type.name === 'badge') names.set(node, view.nodeDOM(position)?.textContent?.trim() ?? '')
  })
  return badge => names.get(badge) ?? ''
}

function makeSerializer(schema: Schema, documentUuid: string, readNames: () => NameOf): DOMSerializer {
  const { nodes, marks } = DOMSerializer.fromSchema(schema)
  const serializer = new DOMSerializer(nodes, marks)
  const serialize = serializer.serializeFragment.bind(serializer)
  serializer.serializeFragment = (content, options, target) => {
    // So it is called for what stands in each node.
    if (target) return serialize(content, options, target)
    const text = document.createElement('div')
    text.className = 'ui-prose'
    text.append(serialize(content, options))

    const nameOf = readNames()
    const badges: DocumentNode[] = []
    content.descendants(node => void (node.type.name === 'badge' && badges.push(node)))
    for (const [index, element] of text.querySelectorAll('[tavrik-document-editor-badge]').entries()) {
      const badge = badges[index]
      if (badge) element.textContent = nameOf(badge)
    }
    // What colleagues said about a passage is not for whoever gets its words.
    for (const passage of text.querySelectorAll('[data-message]')) passage.removeAttribute('data-message')
    for (const table of text.querySelectorAll('table')) table.border = '1'
    writeColors(text)

    text.firstElementChild?.setAttribute(originAttribute, documentUuid)
    const copied = document.createDocumentFragment()
    copied.append(...text.childNodes)
    return copied
  }
  return serializer
}

/** Lists keep their signs, and the rows of a table their columns. */
export function writePlainText(content: Fragment, nameOf: NameOf): string {
  const writeAll = (parent: DocumentNode | Fragment, separator: string): string => {
    const parts: string[] = []
    parent.forEach(node => void parts.push(write(node)))
    return parts.join(separator)
  }
  function writeList(list: DocumentNode): string {
    const first = Number(list.attrs.start ?? 1)
    const items: string[] = []
    list.forEach((item, _, index) => {
      const sign = list.type.name === 'orderedList' ? `${first + index}. ` : '- '
      items.push(sign + writeAll(item, '\n').replaceAll('\n', `\n${' '.repeat(sign.length)}`))
    })
    return items.join('\n')
  }
  function write(node: DocumentNode): string {
    if (node.isText) return node.text ?? ''
    switch (node.type.name) {
      case 'hardBreak':
        return '\n'
      case 'badge':
        return nameOf(node)
      case 'embedLink':
        return String(node.attrs.url ?? '')
      case 'bulletList':
      case 'orderedList':
        return writeList(node)
      case 'table':
        return writeAll(node, '\n')
      case 'tableRow':
        return writeAll(node, '\t')
      case 'tableCell':
      case 'tableHeader':
        return writeAll(node, ' ').replaceAll('\n', ' ')
      default:
        return writeAll(node, node.inlineContent ? '' : '\n')
    }
  }
  return writeAll(content, content.firstChild?.isInline ? '' : '\n\n')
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
  // Before the editor's own, which writes a dozen empty lines for each row of a table.
  priority: 1000,
  addOptions: () => ({ documentUuid: '' }),
  addProseMirrorPlugins() {
    const { editor, options } = this
    return [
      new Plugin({
        key: new PluginKey('documentClipboard'),
        props: {
          clipboardSerializer: makeSerializer(editor.schema, options.documentUuid, () => readNames(editor.view)),
          clipboardTextSerializer: ({ content }, view) => writePlainText(content, readNames(view)),
          handlePaste: (view, _, slice) => pasteAbove(view, slice),
        },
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
