/**
 * What HTML notes may hold while they are edited. Whatever people have stored stays as it is: styles, tags without a button,
 * and blocks that can't be edited here, such as a film.
 */
import { Extension, InputRule, Mark, mergeAttributes, Node } from '@tiptap/core'
import Image from '@tiptap/extension-image'
import Link from '@tiptap/extension-link'
import { Table, TableKit } from '@tiptap/extension-table'
import StarterKit from '@tiptap/starter-kit'
import { isSafeAddress } from '#client/core'
import { NumberedList } from '../typing'

const keptAttributes = ['style', 'class', 'align', 'valign', 'title', 'dir', 'width', 'height', 'border'] as const
const keepAttribute = (name: string) => ({
  [name]: {
    default: null,
    parseHTML: (element: HTMLElement) => element.getAttribute(name),
    renderHTML: (attributes: Record<string, unknown>) =>
      attributes[name] === null ? {} : { [name]: attributes[name] },
  },
})
const keepAttributes = (names: readonly string[]) => Object.assign({}, ...names.map(keepAttribute))

const styledNodes =
  'paragraph heading blockquote bulletList orderedList listItem codeBlock table tableRow tableCell tableHeader image horizontalRule'.split(
    ' ',
  )

const KeptAttributes = Extension.create({
  name: 'keptAttributes',
  addGlobalAttributes: () => [{ types: styledNodes, attributes: keepAttributes(keptAttributes) }],
})

const keptTags = ['span', 'font', 'small', 'big', 'sub', 'sup', 'ins', 'abbr', 'cite', 'tt']

/** Tags around words that have no button. Several hold at once, also of one kind. */
const KeptMark = Mark.create({
  name: 'keptMark',
  excludes: '',
  addAttributes: () => ({
    tag: { default: 'span', parseHTML: element => element.localName, renderHTML: () => ({}) },
    ...keepAttributes(['style', 'class', 'title', 'color', 'size', 'face']),
  }),
  parseHTML: () =>
    keptTags.map(tag => ({ tag, getAttrs: element => (tag !== 'span' || element.attributes.length ? null : false) })),
  renderHTML: ({ mark, HTMLAttributes }) => [mark.attrs.tag, HTMLAttributes, 0],
})

const Highlight = Mark.create({
  name: 'highlight',
  addAttributes: () => keepAttributes(['style', 'class']),
  parseHTML: () => [{ tag: 'mark' }],
  renderHTML: ({ HTMLAttributes }) => ['mark', HTMLAttributes, 0],
})

const keptBlocks = 'video, audio, svg, details, dl, figure, fieldset'

/** Shown and kept whole, but not edited. */
const makeKeptBlock = (sanitize: (html: string) => string) =>
  Node.create({
    name: 'keptBlock',
    group: 'block',
    atom: true,
    addAttributes: () => ({
      html: { default: '', parseHTML: element => sanitize(element.outerHTML), renderHTML: () => ({}) },
    }),
    parseHTML: () => [{ tag: keptBlocks, priority: 100 }],
    renderHTML({ node }) {
      const { body } = new DOMParser().parseFromString(node.attrs.html, 'text/html')
      return body.firstElementChild ?? ['p']
    },
  })

/** Its source is stored; readers see it typeset. */
const makeMath = (typeset: Tools['typeset']) =>
  Node.create({
    name: 'math',
    group: 'inline',
    inline: true,
    atom: true,
    addAttributes: () => ({ formula: { default: '', parseHTML: element => element.title, renderHTML: () => ({}) } }),
    parseHTML: () => [{ tag: 'span.tavrik-math[title]', priority: 100 }],
    renderHTML: ({ node }) => ['span', { class: 'tavrik-math', title: node.attrs.formula }, node.attrs.formula],
    addNodeView:
      () =>
      ({ node }) => {
        const dom = Object.assign(document.createElement('span'), {
          className: 'tavrik-math',
          title: node.attrs.formula,
        })
        typeset(dom)
        return { dom }
      },
    addInputRules() {
      const { type } = this
      return [
        new InputRule({
          find: /\$\$([^$]+)\$\$$/,
          handler: ({ state, range, match: [, formula] }) =>
            void state.tr.replaceWith(range.from, range.to, type.create({ formula })),
        }),
      ]
    },
  })

/** With the mark of links that show what they lead to. */
const NoteLink = Link.extend({
  addAttributes() {
    return { ...this.parent?.(), ...keepAttributes(['tavrik-inline', 'title', 'style']) }
  },
}).configure({
  openOnClick: false,
  defaultProtocol: 'https',
  isAllowedUri: url => isSafeAddress(url),
  HTMLAttributes: { target: null, rel: null, class: null },
})

interface Tools {
  sanitize(html: string): string
  /** The element bears the formula as its title. */
  typeset(place: HTMLElement): void
}

export const noteExtensions = ({ sanitize, typeset }: Tools) => [
  StarterKit.configure({ link: false, orderedList: false, codeBlock: { enableTabIndentation: true } }),
  NumberedList,
  TableKit.configure({ table: false }),
  // Without the widths that the library writes into every table.
  Table.extend({ renderHTML: ({ HTMLAttributes }) => ['table', HTMLAttributes, ['tbody', 0]] }).configure({
    resizable: false,
  }),
  Image.extend({
    renderHTML: ({ HTMLAttributes }) => ['img', mergeAttributes(HTMLAttributes)],
  }).configure({ inline: true, allowBase64: true }),
  NoteLink,
  Highlight,
  KeptMark,
  KeptAttributes,
  makeKeptBlock(sanitize),
  makeMath(typeset),
]
