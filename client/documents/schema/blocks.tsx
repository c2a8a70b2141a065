/** What stands in a document beside its text: entries and files in a line, pictures, and contents of other places. */
import { InputRule, Node } from '@tiptap/core'
import type { Node as DocumentNode } from '@tiptap/pm/model'
import type { NodeView } from '@tiptap/pm/view'
import type { ComponentChildren } from 'preact'
import { isSafeAddress, linkTo, mount, ObservableValue, type Scope } from '#client/core'
import { isPictureAddress } from './addresses'
import { Badge } from './badge'
import { EditorImage, type ImageAlignment } from './editor-image'
import { goOnBelow } from './pictures'

/** Under which the contents of the blocks live. */
export interface BlockContext {
  scope: Scope
}

/** A place in the text that others draw, and that the editor leaves alone. */
function placeFor(tag: 'span' | 'div', className: string, { scope }: BlockContext, tsx: ComponentChildren): NodeView {
  const life = scope.child(className)
  const dom = document.createElement(tag)
  dom.className = className
  dom.contentEditable = 'false'
  mount(life, dom, tsx)
  return { dom, ignoreMutation: () => true, destroy: () => life.end() }
}

const attribute = (name: string, htmlName = name, fallback: string | null = null) => ({
  [name]: {
    default: fallback,
    parseHTML: (element: HTMLElement) => element.getAttribute(htmlName) ?? fallback,
    renderHTML: (attributes: Record<string, unknown>) =>
      attributes[name] === null ? {} : { [htmlName]: attributes[name] },
  },
})

/** An entry or a file in a line of text. */
export const EditorBadgeExtension = Node.create<BlockContext>({
  name: 'badge',
  group: 'inline',
  inline: true,
  atom: true,
  selectable: false,
  addAttributes: () => ({
    ...attribute('type'),
    ...attribute('uuid'),
    ...attribute('listId', 'list-id'),
    ...attribute('id'),
    ...attribute('workspaceId', 'workspace-id'),
  }),
  parseHTML: () => [{ tag: 'span[tavrik-document-editor-badge]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', { ...HTMLAttributes, 'tavrik-document-editor-badge': '' }],
  addNodeView() {
    return ({ node }) =>
      placeFor('span', 'tavrik-document-editor__badge', this.options, <Badge attributes={node.attrs as never} />)
  },
})

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    documentImages: {
      setImage: (image: { src: string }) => ReturnType
      setImageBlockAt: (image: { position: number; src: string }) => ReturnType
      setImageBlockWidth: (width: number) => ReturnType
    }
  }
}

const typedImage = /(?:^|\s)!\[[^\]]*]\((\S+?)(?:\s+"[^"]*")?\)$/

export const EditorImageBlockExtension = Node.create<BlockContext>({
  name: 'imageBlock',
  group: 'block',
  draggable: true,
  atom: true,
  addAttributes: () => ({
    src: { default: '' },
    width: {
      default: null,
      parseHTML: element => Number.parseInt(element.getAttribute('data-width') ?? '', 10) || null,
      renderHTML: ({ width }) => (width ? { 'data-width': width } : {}),
    },
    ...attribute('alignment', 'data-alignment', 'center'),
  }),
  parseHTML: () => [{ tag: 'img[src]' }],
  renderHTML: ({ HTMLAttributes: { src, ...others } }) => [
    'img',
    isPictureAddress(String(src)) ? { src, ...others } : others,
  ],
  addCommands() {
    const { name: type } = this
    return {
      setImage:
        ({ src }) =>
        ({ commands }) =>
          commands.insertContent({ type, attrs: { src } }),
      setImageBlockAt:
        ({ position, src }) =>
        ({ commands }) =>
          commands.insertContentAt(position, { type, attrs: { src } }),
      setImageBlockWidth:
        width =>
        ({ commands }) =>
          commands.updateAttributes(type, { width }),
    }
  },
  addInputRules() {
    return [
      new InputRule({
        find: typedImage,
        handler: ({ range, match, chain }) =>
          void chain()
            .deleteRange(range)
            .insertContent({ type: this.name, attrs: { src: match[1] } })
            .command(goOnBelow)
            .run(),
      }),
    ]
  },
  addNodeView() {
    const { options, editor } = this
    return ({ node, getPos }) => {
      const node$ = ObservableValue<DocumentNode>(node)
      const change = (attributes: object) => {
        const position = getPos()
        if (position === undefined) return
        editor.view.dispatch(
          editor.state.tr.setNodeMarkup(position, undefined, { ...node$.getValue().attrs, ...attributes }),
        )
      }
      const view = placeFor(
        'div',
        'tavrik-document-editor__image',
        options,
        <EditorImage
          node$={node$}
          isEditable={() => editor.isEditable}
          onWidthChanged={width => change({ width })}
          onAlignmentChanged={(alignment: ImageAlignment) => change({ alignment })}
        />,
      )
      return {
        ...view,
        update(next) {
          if (next.type !== node.type) return false
          node$.setValue(next)
          return true
        },
        selectNode: () => (view.dom as Element).classList.add('ProseMirror-selectednode'),
        deselectNode: () => (view.dom as Element).classList.remove('ProseMirror-selectednode'),
        // Its handles are not for the editor.
        stopEvent: event => (event.target as Element).closest('button') !== null,
      }
    }
  },
})

/** Shows what an address leads to: an entry, a list or a file of ours, or what another site offers for it. */
export const EmbedLinkExtension = Node.create<BlockContext>({
  name: 'embedLink',
  group: 'block',
  atom: true,
  addAttributes: () => attribute('url', 'url', ''),
  parseHTML: () => [{ tag: 'span[tavrik-document-editor-embed]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', { ...HTMLAttributes, 'tavrik-document-editor-embed': '' }],
  addNodeView() {
    const { options } = this
    return ({ node }) => {
      const url = String(node.attrs.url ?? '')
      const link = <a {...linkTo(url)}>{url}</a>
      const content = () => {
        try {
          return isSafeAddress(url)
            ? options.scope.service('TavrikEmbedRenderService').getEmbedContentForUrl(url, link)
            : link
        } catch (error) {
          console.error('A link could not be embedded', error)
          return link
        }
      }
      return placeFor('div', 'tavrik-document-editor__embed', options, content())
    }
  },
})
