import { Extension } from '@tiptap/core'
import { DOMSerializer, type Fragment, type Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { findOrigin, leaveOrigin, markOrigin, writeLines } from '../clipboard'

interface TextClipboardOptions {
  /** Names this text, so that it knows its own copies again. */
  origin: string
  /** Writes into the copy what only the page knows, such as the names of what is stored by an id. */
  complete(copy: HTMLElement, content: Fragment, view: EditorView): void
}

/** Of a few words in an item or a cell these alone are copied, without the list or the table around them. */
function innermost({ content, openStart, openEnd }: Slice): Fragment {
  let inner = content
  for (let depth = Math.min(openStart, openEnd); depth > 1; depth--) {
    const { firstChild } = inner
    if (inner.childCount !== 1 || firstChild?.childCount !== 1) break
    inner = firstChild.content
  }
  return inner
}

/** What is copied out of a text, whole for others of ours and as lines for any program. */
export const TextClipboard = Extension.create<TextClipboardOptions>({
  name: 'textClipboard',
  // Before the editor's own, which writes a dozen empty lines for each row of a table.
  priority: 1000,
  addOptions: () => ({ origin: '', complete() {} }),
  addProseMirrorPlugins() {
    const { editor, options } = this
    const { nodes, marks } = DOMSerializer.fromSchema(editor.schema)
    const serializer = new DOMSerializer(nodes, marks)
    const serialize = serializer.serializeFragment.bind(serializer)
    function copyOf(content: Fragment): HTMLElement {
      const copy = document.createElement('div')
      copy.className = 'ui-prose'
      copy.append(serialize(content))
      options.complete(copy, content, editor.view)
      markOrigin(copy, options.origin)
      return copy
    }
    // It is called for what stands in each node, too.
    serializer.serializeFragment = (content, given, target) => {
      if (target) return serialize(content, given, target)
      const copied = document.createDocumentFragment()
      copied.append(...copyOf(content).childNodes)
      return copied
    }
    return [
      new Plugin({
        key: new PluginKey('textClipboard'),
        props: {
          clipboardSerializer: serializer,
          clipboardTextSerializer: slice => writeLines(copyOf(innermost(slice))),
          transformPastedHTML: html =>
            [undefined, options.origin].includes(findOrigin(html)) ? html : leaveOrigin(html),
        },
      }),
    ]
  },
})
