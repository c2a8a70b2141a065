/**
 * The editor in which people write formulas and texts with data: plain paragraphs, and chips that the caret steps over
 * as one letter. It knows neither what a chip means nor how it looks.
 */
import { Editor, Node } from '@tiptap/core'
import StarterKit from '@tiptap/starter-kit'
import { type ExpressionNode, isNode } from '#shared/expressions/nodes'
import { type EditorNode, placeholderType } from './editor-document'

export interface RenderedPlaceholder {
  element: HTMLElement
  /** The chip was deleted, or its editor has gone. */
  onDestroy?: () => void
}
export interface TemplateEditorOptions {
  element: HTMLElement
  document: EditorNode
  attributes: Record<string, string>
  renderPlaceholderText(given: { model: ExpressionNode }): string
  renderPlaceholderElement(given: { model: ExpressionNode; getPosition: () => number | undefined }): RenderedPlaceholder
}

/** From the clipboard, where anything may stand. */
function readModel(element: HTMLElement): ExpressionNode | undefined {
  const stored = element.getAttribute('data-model') ?? ''
  try {
    const model: unknown = JSON.parse(stored)
    return isNode(model) ? model : undefined
  } catch (error) {
    console.warn('TemplatePlaceholderExtension: Could not parse model', error, stored)
    return undefined
  }
}

type Rendering = Pick<TemplateEditorOptions, 'renderPlaceholderText' | 'renderPlaceholderElement'>

const placeholderExtension = ({ renderPlaceholderText, renderPlaceholderElement }: Rendering) =>
  Node.create({
    name: placeholderType,
    group: 'inline',
    inline: true,
    atom: true,
    selectable: false,
    draggable: true,
    addAttributes: () => ({
      model: {
        default: null,
        parseHTML: readModel,
        renderHTML: ({ model }) => ({ 'data-model': JSON.stringify(model) }),
      },
    }),
    // One that can't be read stays as the text that it shows.
    parseHTML: () => [
      { tag: `span[data-type="${placeholderType}"]`, getAttrs: element => (readModel(element) ? null : false) },
    ],
    renderHTML: ({ node, HTMLAttributes }) => [
      'span',
      { 'data-type': placeholderType, ...HTMLAttributes },
      renderPlaceholderText({ model: node.attrs.model }),
    ],
    renderText: ({ node }) => renderPlaceholderText({ model: node.attrs.model }),
    addNodeView:
      () =>
      ({ node, getPos }) => {
        const { element, onDestroy } = renderPlaceholderElement({ model: node.attrs.model, getPosition: getPos })
        return {
          dom: element,
          destroy: onDestroy,
          // Its own clicks and keys are its own; dragging and the clipboard are the editor's.
          stopEvent: ({ type }) => !/^(drag|drop|copy|cut|paste)/.test(type),
          ignoreMutation: ({ type }) => type !== 'selection',
        }
      },
  })

/** Paragraphs, with a history of changes and a mark where a dragged chip would land. */
const plainText = StarterKit.configure({
  blockquote: false,
  bold: false,
  bulletList: false,
  code: false,
  codeBlock: false,
  gapcursor: false,
  hardBreak: false,
  heading: false,
  horizontalRule: false,
  italic: false,
  link: false,
  listItem: false,
  listKeymap: false,
  orderedList: false,
  strike: false,
  trailingNode: false,
  underline: false,
  undoRedo: { depth: 100, newGroupDelay: 500 },
})

export const createEditor = ({ element, document, attributes, ...rendering }: TemplateEditorOptions): Editor =>
  new Editor({
    element,
    extensions: [plainText, placeholderExtension(rendering)],
    content: document,
    editorProps: {
      attributes,
      // Left to whoever saves or leaves by them.
      handleDOMEvents: {
        keydown: (_view, { key, ctrlKey, metaKey }) => key === 'Escape' || (key === 'Enter' && (ctrlKey || metaKey)),
      },
    },
  })

export function typeAtEnd(editor: Editor, text: string): void {
  editor.commands.setTextSelection(editor.state.doc.content.size - 1)
  for (const [index, line] of text.split('\n').entries()) {
    if (index > 0) editor.commands.splitBlock()
    if (line) editor.view.dispatch(editor.state.tr.insertText(line))
  }
}
