import {
  ClipboardService,
  component,
  directive,
  ObservableValue,
  peek,
  TavrikTableEditorService,
  text,
} from '#client/core'
import { growsWithText } from '#client/ui'
import { findMarkdown } from '../clipboard'
import type { EngineProps, Format, TextEngine } from './engine'
import {
  activeFormats,
  breakLine,
  type Edit,
  findTable,
  indentItems,
  insertBlock,
  type MarkdownSelection,
  toggleFormat,
} from './markdown-edits'

interface SourceEditorProps extends EngineProps {
  /** Plain text knows no formats, and a key does nothing but write. */
  isPlain: boolean
}

const formatKeys: Readonly<Record<string, Format>> = { b: 'bold', i: 'italic', e: 'code' }
const newTable = '|  |  |\n| --- | --- |\n|  |  |'
const escapeWords = (words: string): string => words.replace(/[\\[\]]/g, '\\$&')

/** Plain text, and markdown as its source. What buttons and keys change can be undone like what was typed. */
export const SourceEditor = component<SourceEditorProps>('tavrikSourceEditor', (props, scope) => {
  const { text$, label$, placeholder$, isPlain$, onText, onReady, onTransfer } = props
  const active$ = ObservableValue<ReadonlySet<Format>>(new Set())
  let field: HTMLTextAreaElement
  /** What was inserted or taken away before them moves them. */
  const places = new Set<{ at: number }>()
  let last = peek(text$)

  const selectionOf = (): MarkdownSelection => ({
    text: field.value,
    start: field.selectionStart,
    end: field.selectionEnd,
  })
  function apply(edit: Edit | undefined): void {
    if (!edit) return
    field.focus({ preventScroll: true })
    field.setSelectionRange(edit.from, edit.to)
    // The one way that leaves the browser's own undo working.
    const isDone =
      edit.insert === ''
        ? edit.from === edit.to || document.execCommand('delete')
        : document.execCommand('insertText', false, edit.insert)
    if (!isDone) field.setRangeText(edit.insert, edit.from, edit.to)
    field.setSelectionRange(...edit.select)
    tell()
  }
  function insert(words: string): void {
    const { start, end } = selectionOf()
    apply({ from: start, to: end, insert: words, select: [start + words.length, start + words.length] })
  }
  function tell(): void {
    const { value } = field
    if (places.size) {
      let changed = 0
      while (changed < value.length && value[changed] === last[changed]) changed++
      for (const place of places)
        if (changed < place.at) place.at = Math.max(changed, place.at + value.length - last.length)
    }
    last = value
    onText(value)
    followCaret()
  }
  const followCaret = () => {
    if (!peek(isPlain$)) active$.setValue(activeFormats(selectionOf()))
  }

  async function editTable(): Promise<void> {
    const place = findTable(selectionOf())
    if (!place) {
      apply(insertBlock(selectionOf(), newTable, [2, 2]))
      return
    }
    const replace = (table: string) => {
      const now = findTable({ ...selectionOf(), start: place.from }) ?? place
      apply({ ...now, insert: table, select: [now.from, now.from] })
    }
    const markdownTable = field.value.slice(place.from, place.to)
    const table = await TavrikTableEditorService.modifyMarkdownTable(scope, {
      markdownTable,
      onSaveShortcut: replace,
    }).catch(() => undefined)
    if (table !== undefined) replace(table)
  }

  const engine: TextEngine = {
    active$: active$.readOnly(),
    toggle: format => apply(toggleFormat(selectionOf(), format)),
    getSelectedText: () => field.value.slice(field.selectionStart, field.selectionEnd),
    focus(place) {
      field.focus({ preventScroll: true })
      if (place) field.setSelectionRange(field.value.length, field.value.length)
    },
    insertText: insert,
    insertLink({ url, text: words, isMarked }) {
      if (peek(isPlain$)) insert(words && words !== url ? `${words} ${url}` : url)
      else if (isMarked)
        insert(scope.service('TavrikEmbedRenderService').buildTavrikInlineAnchorHTML({ url, text: words }))
      else insert(`[${escapeWords(words || url)}](${url.replace(/[()\s]/g, encodeURIComponent)})`)
    },
    insertImage: ({ url, alt }) => insert(peek(isPlain$) ? url : `![${escapeWords(alt)}](${url})`),
    insertFormula: formula => insert(`$$${formula}$$`),
    editTable: () => void editTable(),
    getTableChanges: () => [],
    changeTable() {},
    undo() {
      field.focus()
      document.execCommand('undo')
    },
    redo() {
      field.focus()
      document.execCommand('redo')
    },
    holdPlace() {
      const place = { at: field.selectionStart }
      places.add(place)
      return insertThere => {
        const caret = { at: field.selectionStart }
        const isCaretThere = caret.at === place.at
        places.add(caret)
        places.delete(place)
        field.setSelectionRange(place.at, place.at)
        insertThere()
        places.delete(caret)
        // Whoever waited there writes on behind it.
        if (!isCaretThere) field.setSelectionRange(caret.at, caret.at)
      }
    },
  }

  function press(event: KeyboardEvent): void {
    if (event.isComposing || peek(isPlain$)) return
    const hasModifier = event.ctrlKey || event.metaKey
    const format = hasModifier && !event.altKey && !event.shiftKey ? formatKeys[event.key.toLowerCase()] : undefined
    let edit: Edit | undefined
    if (format) edit = toggleFormat(selectionOf(), format)
    else if (event.key === 'Enter' && !hasModifier && !event.shiftKey) edit = breakLine(selectionOf())
    else if (event.key === 'Tab' && !hasModifier) edit = indentItems(selectionOf(), event.shiftKey)
    if (!edit) return
    event.preventDefault()
    apply(edit)
  }
  async function paste(event: ClipboardEvent): Promise<void> {
    const { clipboardData } = event
    if (!clipboardData) return
    if (onTransfer(clipboardData)) {
      event.preventDefault()
      return
    }
    const words = clipboardData.getData('text/plain')
    const source = peek(isPlain$) ? ClipboardService.readText({ clipboardData }) : findMarkdown(clipboardData)
    if (source === words) return
    event.preventDefault()
    if (source !== undefined) return insert(source)
    const insertThere = engine.holdPlace()
    const markdown = await scope
      .service('MarkdownService')
      .extractMarkdownFromClipboard(clipboardData)
      .catch(() => words)
    insertThere(() => insert(markdown))
  }

  const appear = directive<HTMLTextAreaElement>(growsWithText, element => {
    field = element
    element.value = peek(text$)
    onReady(engine)
    return undefined
  })
  return () => (
    <textarea
      ref={appear}
      class="tavrik-rich-text-editor__source"
      dir="auto"
      rows={1}
      aria-label={label$.getValue()}
      placeholder={placeholder$.getValue() ?? text('RICH_TEXT_EDITOR.PLACEHOLDER')}
      onInput={tell}
      onKeyDown={press}
      onKeyUp={followCaret}
      onPointerUp={followCaret}
      onPaste={event => void paste(event)}
      onDrop={event => event.dataTransfer && onTransfer(event.dataTransfer) && event.preventDefault()}
    />
  )
})
