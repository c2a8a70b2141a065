/** The marks of documents. Whatever a peer has written into their attributes, only plain colours and safe links show. */
import { Extension, Mark, mergeAttributes } from '@tiptap/core'
import Link from '@tiptap/extension-link'
import { Plugin, PluginKey, TextSelection } from '@tiptap/pm/state'
import { isSafeAddress } from '#client/core'
import { categoryColors } from '#shared/formats/colors'

const plainColor = /^(#[\da-f]{3,8}|[a-z]+|(rgb|hsl)a?\([\d\s.,%/]+\))$/i
const isColor = (value: unknown): value is string => typeof value === 'string' && plainColor.test(value)
/** Of these each theme has its own shade. */
const themed = new Set(
  categoryColors.flatMap(({ colorHex, showOnlyInExtendedPicker }) => (showOnlyInExtendedPicker ? [] : colorHex)),
)

/** Carries the colour of the text. */
export const TextStyle = Mark.create({
  name: 'textStyle',
  addAttributes: () => ({
    color: {
      default: null,
      // What was copied here names its colour beside the shade of it that was shown.
      parseHTML: element => element.getAttribute('data-color') || element.style.color || null,
      renderHTML: () => ({}),
    },
  }),
  parseHTML: () => [{ tag: 'span', getAttrs: element => (element.style.color ? null : false) }],
  renderHTML({ mark }) {
    const { color } = mark.attrs
    if (!isColor(color)) return ['span', 0]
    return themed.has(color)
      ? ['span', { 'data-color': color, style: 'color: var(--ui-color-text)' }, 0]
      : ['span', { style: `color: ${color}` }, 0]
  },
})

export const Highlight = Mark.create({
  name: 'highlight',
  addAttributes: () => ({
    color: {
      default: null,
      parseHTML: element => element.getAttribute('data-color'),
      renderHTML: ({ color }) => (isColor(color) ? { 'data-color': color } : {}),
    },
  }),
  parseHTML: () => [{ tag: 'mark' }],
  renderHTML: ({ HTMLAttributes }) => ['mark', HTMLAttributes, 0],
  addKeyboardShortcuts() {
    return { 'Mod-Shift-h': () => this.editor.commands.toggleMark(this.name) }
  },
})

/** Text that is typed at its end is not part of it. It always shows where it leads. */
export const makeDocumentLink = (open: (address: string) => void) =>
  Link.extend({
    inclusive: false,
    addAttributes() {
      return {
        ...this.parent?.(),
        title: { default: '', parseHTML: element => element.getAttribute('href'), renderHTML: () => ({}) },
      }
    },
    renderHTML({ HTMLAttributes }) {
      const address = String(HTMLAttributes.href ?? '')
      const place = isSafeAddress(address) ? { href: address, title: address } : {}
      return [
        'a',
        { ...place, target: '_blank', rel: 'noopener noreferrer nofollow', class: 'cursor-pointer underline' },
        0,
      ]
    },
    addProseMirrorPlugins() {
      return [
        ...(this.parent?.() ?? []),
        new Plugin({
          key: new PluginKey('openLink'),
          props: {
            handleClick(_, __, event) {
              const link = (event.target as Element).closest('a[href]')
              if (!link || event.button !== 0) return false
              open(link.getAttribute('href') ?? '')
              return true
            },
            // The browser would follow it a second time.
            handleDOMEvents: {
              click: (_, event) => {
                if ((event.target as Element).closest('a[href]')) event.preventDefault()
                return false
              },
            },
          },
        }),
      ]
    },
  }).configure({
    openOnClick: false,
    linkOnPaste: true,
    defaultProtocol: 'https',
    isAllowedUri: url => isSafeAddress(url),
  })

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    documentComments: {
      setComment: (comment: { uuid: string; message: string | null }) => ReturnType
      /** Takes it from all of the text; without a uuid, any from what is selected. */
      unsetComment: (commentUuid?: string) => ReturnType
      /** Puts the caret to the passage that it is about. */
      highlightComment: (commentUuid: string) => ReturnType
    }
  }
}

const commentClass = 'tavrik-document-editor-comment-extension'

/** Ties a passage to a comment of the workspace. Several can be about the same words. */
export const EditorCommentExtension = Mark.create<{ onCommentActivated(commentUuid: string): void }>({
  name: 'commentMark',
  inclusive: false,
  excludes: '',
  addOptions: () => ({ onCommentActivated() {} }),
  addAttributes: () => ({
    commentUuid: {
      default: null,
      parseHTML: element => element.getAttribute('data-comment-uuid'),
      renderHTML: ({ commentUuid }) => ({ 'data-comment-uuid': commentUuid }),
    },
    message: {
      default: null,
      parseHTML: element => element.getAttribute('data-message'),
      renderHTML: ({ message }) => (message ? { 'data-message': message } : {}),
    },
    // Stored with it, but a peer's class is not put into our page.
    class: { default: commentClass, parseHTML: () => commentClass, renderHTML: () => ({}) },
  }),
  parseHTML: () => [{ tag: 'span[data-comment-uuid]' }],
  renderHTML: ({ HTMLAttributes }) => [
    'span',
    mergeAttributes(HTMLAttributes, { class: `${commentClass} ui-prose__comment` }),
    0,
  ],
  addCommands() {
    const { name } = this
    return {
      setComment:
        ({ uuid, message }) =>
        ({ commands }) =>
          commands.setMark(name, { commentUuid: uuid, message }),
      unsetComment:
        commentUuid =>
        ({ tr, state, commands }) => {
          if (!commentUuid) return commands.unsetMark(name)
          state.doc.descendants((node, position) => {
            for (const mark of node.marks)
              if (mark.type.name === name && mark.attrs.commentUuid === commentUuid)
                tr.removeMark(position, position + node.nodeSize, mark)
          })
          return true
        },
      highlightComment:
        commentUuid =>
        ({ tr, state, view }) => {
          let place: number | undefined
          state.doc.descendants((node, position) => {
            if (node.marks.some(mark => mark.type.name === name && mark.attrs.commentUuid === commentUuid))
              place = position
          })
          if (place === undefined) return false
          tr.setSelection(TextSelection.create(tr.doc, place)).scrollIntoView()
          view.focus()
          return true
        },
    }
  },
  addProseMirrorPlugins() {
    const { onCommentActivated } = this.options
    return [
      new Plugin({
        key: new PluginKey('activateComment'),
        props: {
          handleClick(_, __, event) {
            const passage = (event.target as Element).closest('[data-comment-uuid]')
            const commentUuid = passage?.getAttribute('data-comment-uuid')
            if (commentUuid) onCommentActivated(commentUuid)
            return false
          },
        },
      }),
    ]
  },
})

export const alignments = ['left', 'center', 'right', 'justify'] as const
export type Alignment = (typeof alignments)[number]

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    documentAlignment: { setTextAlign: (alignment: Alignment) => ReturnType }
  }
}

const alignable = ['heading', 'paragraph']

export const TextAlign = Extension.create({
  name: 'textAlign',
  addGlobalAttributes: () => [
    {
      types: alignable,
      attributes: {
        textAlign: {
          default: 'left',
          parseHTML: element =>
            alignments.includes(element.style.textAlign as never) ? element.style.textAlign : 'left',
          renderHTML: ({ textAlign }) =>
            textAlign !== 'left' && alignments.includes(textAlign) ? { style: `text-align: ${textAlign}` } : {},
        },
      },
    },
  ],
  addCommands: () => ({
    setTextAlign:
      textAlign =>
      ({ commands }) =>
        alignable.map(type => commands.updateAttributes(type, { textAlign })).includes(true),
  }),
  addKeyboardShortcuts() {
    const align = (alignment: Alignment) => () => this.editor.commands.setTextAlign(alignment)
    return {
      'Mod-Shift-l': align('left'),
      'Mod-Shift-e': align('center'),
      'Mod-Shift-r': align('right'),
      'Mod-Shift-j': align('justify'),
    }
  },
})
