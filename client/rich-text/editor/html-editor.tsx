import { Editor } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import { ClipboardService, component, directive, loadSanitizer, ObservableValue, text } from '#client/core'
import { TextClipboard } from '../typing'
import { cleanPasted, keepIndents } from './clean-pasted'
import { type EngineProps, type Format, type TextEngine, tableChanges } from './engine'
import { noteExtensions } from './html-schema'

const sanitize = await loadSanitizer()

const typeset = (place: HTMLElement): void =>
  void import('../markdown/typeset-math').then(({ typesetInPlace }) => typesetInPlace(place))

/** An empty paragraph behind the last block is there for the caret. */
const readHtml = (editor: Editor): string => editor.getHTML().replace(/(?:<p><\/p>)+$/, '')

/**
 * Spaces at the end of a paragraph, or two in a row, have to stay: a text that has lost some differs all over from what a
 * colleague made of it, and joining both would double what stands between. Line breaks outside of code are the layout of
 * whoever wrote the HTML, and would be seen.
 */
const keepsSpaces = (html: string): boolean => !/[\n\r]/.test(html.replace(/<pre\b.*?<\/pre>/gs, ''))

const nodes: Partial<Record<Format, readonly [name: string, attributes?: object]>> = {
  heading1: ['heading', { level: 1 }],
  heading2: ['heading', { level: 2 }],
  heading3: ['heading', { level: 3 }],
  bulletList: ['bulletList'],
  orderedList: ['orderedList'],
  quote: ['blockquote'],
  codeBlock: ['codeBlock'],
}
const marks: Partial<Record<Format, string>> = {
  bold: 'bold',
  italic: 'italic',
  strike: 'strike',
  highlight: 'highlight',
  code: 'code',
}

function findActive(editor: Editor): ReadonlySet<Format> {
  const ofNodes = Object.entries(nodes).filter(([, [name, attributes]]) => editor.isActive(name, attributes))
  const ofMarks = Object.entries(marks).filter(([, name]) => editor.isActive(name))
  return new Set([...ofNodes, ...ofMarks].map(([format]) => format as Format))
}

/** At once: the library's own command does it a frame later, and what is typed until then is lost. */
function focused(editor: Editor): Editor {
  editor.view.focus()
  return editor
}

function toggle(editor: Editor, format: Format): void {
  const chain = focused(editor).chain()
  const level = /^heading([123])$/.exec(format)?.[1]
  const mark = marks[format]
  if (mark) chain.toggleMark(mark).run()
  else if (level) chain.toggleHeading({ level: Number(level) as 1 | 2 | 3 }).run()
  else if (format === 'bulletList') chain.toggleBulletList().run()
  else if (format === 'orderedList') chain.toggleOrderedList().run()
  else if (format === 'quote') chain.toggleBlockquote().run()
  else if (format === 'codeBlock') chain.toggleCodeBlock().run()
  else chain.setHorizontalRule().run()
}

/** A place in the text that moves along with what stands around it. `side`: -1 where what is put there comes behind it. */
function follow(editor: Editor, start: number, side: -1 | 1): { end(): number } {
  let at = start
  const move = ({ transaction }: { transaction: Transaction }) => (at = transaction.mapping.map(at, side))
  editor.on('transaction', move)
  return {
    end() {
      editor.off('transaction', move)
      return at
    },
  }
}

/** HTML as people see it. Opening it changes nothing: only what somebody did is told. */
export const HtmlEditor = component<EngineProps>('tavrikHtmlEditor', (props, scope) => {
  const { text$, label$, placeholder$, onText, onReady, onTransfer } = props
  const active$ = ObservableValue<ReadonlySet<Format>>(new Set())

  function makeEngine(editor: Editor): TextEngine {
    const insert = (content: object | string) => void focused(editor).chain().insertContent(content).run()
    return {
      active$: active$.readOnly(),
      toggle: format => toggle(editor, format),
      getSelectedText: () => editor.state.doc.textBetween(editor.state.selection.from, editor.state.selection.to, ' '),
      focus(place) {
        focused(editor)
        if (!place) return
        const under = place === 'end' ? undefined : editor.view.posAtCoords({ left: place.x, top: place.y })
        editor.commands.setTextSelection(under?.pos ?? editor.state.doc.content.size)
      },
      insertText(words) {
        for (const [index, line] of words.split('\n').entries()) {
          if (index) editor.commands.splitBlock()
          if (line) editor.commands.insertContent({ type: 'text', text: line })
        }
      },
      insertLink({ url, text: words, isMarked }) {
        const attrs = {
          href: url,
          'tavrik-inline': isMarked ? scope.service('TavrikEmbedRenderService').findEmbedIdentifier(url) : null,
        }
        insert([
          { type: 'text', text: words || url, marks: [{ type: 'link', attrs }] },
          { type: 'text', text: ' ' },
        ])
      },
      insertImage: ({ url, alt }) => insert({ type: 'image', attrs: { src: url, alt } }),
      insertFormula: formula => insert({ type: 'math', attrs: { formula } }),
      editTable() {
        if (!editor.isActive('table'))
          focused(editor).chain().insertTable({ rows: 3, cols: 3, withHeaderRow: true }).run()
      },
      getTableChanges: () => (editor.isActive('table') ? tableChanges : []),
      changeTable: change => void focused(editor).chain()[change]().run(),
      replacePictures(address, next) {
        const { tr, doc } = editor.state
        doc.descendants((node, position) => {
          if (node.type.name === 'image' && node.attrs.src === address) tr.setNodeAttribute(position, 'src', next)
        })
        if (tr.docChanged) editor.view.dispatch(tr.setMeta('addToHistory', false))
      },
      undo: () => void focused(editor).chain().undo().run(),
      redo: () => void focused(editor).chain().redo().run(),
      holdPlace() {
        const place = follow(editor, editor.state.selection.from, -1)
        return insertThere => {
          const caret = follow(editor, editor.state.selection.from, 1)
          editor.commands.setTextSelection(place.end())
          insertThere()
          editor.commands.setTextSelection(caret.end())
        }
      },
    }
  }

  const appear = directive<HTMLElement>(element => {
    const stored = text$.getValue()
    const editor = new Editor({
      element,
      extensions: [...noteExtensions({ sanitize, typeset }), TextClipboard],
      content: sanitize(stored),
      parseOptions: { preserveWhitespace: keepsSpaces(stored) },
      editorProps: {
        attributes: {
          class: 'tavrik-rich-text ui-prose',
          role: 'textbox',
          'aria-multiline': 'true',
          'aria-label': label$.getValue(),
          dir: 'auto',
        },
        // Left to whoever saves or leaves by them: the library would take them, and no dialog would hear of them.
        handleDOMEvents: {
          keydown: (_view, { key, ctrlKey, metaKey }) => key === 'Escape' || (key === 'Enter' && (ctrlKey || metaKey)),
        },
        /**
         * Where nothing is left to be restored, the library drops the shift key, which browsers on a Mac do not write
         * into the letter: then it would take back.
         */
        handleKeyDown: (_view, { key, shiftKey, ctrlKey, metaKey }) =>
          key === 'z' && shiftKey && (ctrlKey || metaKey) && !editor.can().redo(),
        transformPastedHTML: cleanPasted,
        transformPastedText: (text, _isPlain, { state }) =>
          state.selection.$from.parent.type.spec.code ? text : keepIndents(text),
        handlePaste(view, { clipboardData }) {
          if (!clipboardData) return false
          if (onTransfer(clipboardData)) return true
          const words = ClipboardService.readText({ clipboardData })
          if (clipboardData.getData('text/html') || words === clipboardData.getData('text/plain')) return false
          return view.pasteText(words)
        },
        handleDrop: (_view, { dataTransfer }, _slice, isOwn) =>
          !isOwn && dataTransfer !== null && onTransfer(dataTransfer),
      },
    })
    const opened = readHtml(editor)
    editor.on('update', () => {
      const html = readHtml(editor)
      onText(html === opened ? stored : html)
      // Browsers tell of keys only. Whoever keeps what is unsaved has to hear of what was pasted or typed early as well.
      editor.view.dom.dispatchEvent(new InputEvent('input', { bubbles: true }))
    })
    editor.on('transaction', () => active$.setValue(findActive(editor)))
    onReady(makeEngine(editor))
    return () => editor.destroy()
  })
  return () => (
    <div
      class="tavrik-rich-text-editor__html"
      data-placeholder={placeholder$.getValue() ?? text('RICH_TEXT_EDITOR.PLACEHOLDER')}
      ref={appear}
    />
  )
})
