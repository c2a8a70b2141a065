/** What the editor shows of itself: the selection, a line at the end, and where to type. */
import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { isFromOthers } from './shared-text'

/** What is selected stays visible while a dialog has the focus. */
export const EditorSelectionHighlighterExtension = Extension.create({
  name: 'SelectionHighlighter',
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('SelectionHighlighter'),
      props: {
        decorations: ({ doc, selection: { from, to } }) =>
          DecorationSet.create(doc, [Decoration.inline(from, to, { class: 'tavrik-editor-selection-highlighter' })]),
      },
    }),
  ],
})

/**
 * Below a table or a picture there is always a line to go on. Only who writes here adds it: for what comes from others
 * they have one already, and readers change nothing.
 */
export const EditorTrailingNodeExtension = Extension.create({
  name: 'trailingNode',
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        key: new PluginKey('trailingNode'),
        appendTransaction(transactions, _, { doc, tr, schema }) {
          const isFromElsewhere = transactions.some(isFromOthers)
          // Others moving their carets tell the editor as well.
          const isOwn = transactions.some(each => each.docChanged || each.selectionSet)
          if (!editor.isEditable || isFromElsewhere || !isOwn || doc.lastChild?.type.name === 'paragraph') return null
          if (!schema.nodes.paragraph) return null
          tr.insert(doc.content.size, schema.nodes.paragraph.create())
          // After a step back it follows a mere move of the caret. As a change of the user it would forbid to redo that step.
          return transactions.some(each => each.docChanged) ? tr : tr.setMeta('addToHistory', false)
        },
      }),
    ]
  },
})

/** Says in each empty line that it can be typed into. */
export const Placeholder = Extension.create<{ text(): string }>({
  name: 'placeholder',
  addOptions: () => ({ text: () => '' }),
  addProseMirrorPlugins() {
    const { editor, options } = this
    return [
      new Plugin({
        key: new PluginKey('placeholder'),
        props: {
          decorations({ doc }) {
            if (!editor.isEditable) return null
            const empty: Decoration[] = []
            doc.forEach((node, position) => {
              if (node.isTextblock && !node.content.size)
                empty.push(
                  Decoration.node(position, position + node.nodeSize, {
                    class: 'tavrik-document__empty',
                    'data-placeholder': options.text(),
                  }),
                )
            })
            return DecorationSet.create(doc, empty)
          },
        },
      }),
    ]
  },
})
