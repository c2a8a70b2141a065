/** Pictures that are pasted, dropped or inserted, and where to write on below them. */
import { type Command, type Editor, Extension, type JSONContent } from '@tiptap/core'
import { NodeSelection, Plugin, PluginKey, type Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/** In the empty line there, or a new one. */
function writeAt(tr: Transaction, position: number): void {
  const { paragraph } = tr.doc.type.schema.nodes
  const next = tr.doc.resolve(position).nodeAfter
  const isEmptyLine = next?.isTextblock && !next.content.size
  if (!isEmptyLine && paragraph) tr.insert(position, paragraph.create())
  tr.setSelection(TextSelection.create(tr.doc, position + 1))
}

/** Where a picture or the like ends that was just inserted. It is selected then, or the line below has the caret. */
function endOfInserted({ doc, selection }: Transaction): number | null {
  if (selection instanceof NodeSelection) return selection.to
  const { depth, parentOffset } = selection.$head
  if (!depth || parentOffset) return null
  const end = selection.$head.before()
  return doc.resolve(end).nodeBefore?.isAtom ? end : null
}

/**
 * The next letter would replace what was just inserted, or stand in the line below. What is written next gets a line of its
 * own, or stands before the rest of the line that was parted.
 */
export function writeBelowInserted(tr: Transaction, { $to }: Selection): void {
  const end = endOfInserted(tr)
  if (end === null) return
  const hasPartedLine = $to.parent.isTextblock && $to.parentOffset < $to.parent.content.size
  if (hasPartedLine && tr.doc.resolve(end).nodeAfter?.isTextblock) {
    tr.setSelection(TextSelection.create(tr.doc, end + 1))
  } else writeAt(tr, end)
}
export const goOnBelow: Command = ({ tr, editor }) => {
  writeBelowInserted(tr, editor.state.selection)
  return true
}

/**
 * After pictures were put where somebody writes: they take the place of an empty line, and what stands below would be
 * selected, and replaced by the next letter.
 */
const writeOnFrom =
  (before: Selection): Command =>
  ({ tr, state: { schema } }) => {
    if (!(before instanceof TextSelection && tr.selection instanceof NodeSelection) || !schema.nodes.paragraph)
      return true
    const below = tr.mapping.map(before.head)
    tr.insert(below, schema.nodes.paragraph.create())
    tr.setSelection(TextSelection.create(tr.doc, below + 1))
    return true
  }

/** A place in the text that moves along with what stands around it. What is typed there comes behind it. */
export function followPlace(editor: Editor, start: number): { end(): number } {
  let at = start
  const move = ({ transaction }: { transaction: Transaction }) => {
    at = transaction.mapping.map(at, -1)
  }
  editor.on('transaction', move)
  return {
    end() {
      editor.off('transaction', move)
      return Math.min(at, editor.state.doc.content.size)
    },
  }
}

/** Pictures that have arrived. Whoever goes on typing meanwhile would replace what is selected. */
export function insertPictures(editor: Editor, at: number, pictures: JSONContent[]): void {
  const { doc, selection } = editor.state
  const place = doc.resolve(at)
  const { depth, parent, parentOffset } = place
  const words = parent.isTextblock ? parent.content.size : 0
  const chain = editor.chain()
  if (words > 0 && parentOffset === words) {
    const below = place.after()
    chain.insertContentAt(below, pictures, { updateSelection: false })
    // Behind the last word of the line the caret would stay above them.
    if (selection.empty && selection.head === at)
      chain.command(({ tr }) => {
        writeAt(tr, below + pictures.length)
        return true
      })
  } else {
    // Above a line that was begun meanwhile: in it, an empty one would stay above them.
    const isAboveLine = depth === 1 && parentOffset === 0 && words > 0
    chain
      .insertContentAt(isAboveLine ? place.before() : at, pictures, { updateSelection: false })
      .command(writeOnFrom(selection))
  }
  chain.run()
}

/** Above or below the line that something is dropped on, whichever is nearer: within the line it would part a word. */
export function findDropPlace(view: EditorView, { clientX, clientY }: MouseEvent): number | undefined {
  const under = view.posAtCoords({ left: clientX, top: clientY })
  if (!under) return undefined
  const place = view.state.doc.resolve(under.pos)
  const line = place.parent.isTextblock ? view.nodeDOM(place.before()) : null
  if (!(line instanceof Element)) return under.pos
  const { top, bottom } = line.getBoundingClientRect()
  return place.depth === 1 && clientY < (top + bottom) / 2 ? place.start() : place.end()
}

interface FileHandlerOptions {
  allowedMimeTypes: readonly string[]
  shouldBeIgnored(data: DataTransfer): boolean
  /** `position` is where they were dropped. */
  onFiles(editor: Editor, files: File[], position: number): void
}

/** Pictures that are pasted or dropped. */
export const EditorFileHandlerExtension = Extension.create<FileHandlerOptions>({
  name: 'FileHandlerExtension',
  addOptions: () => ({
    allowedMimeTypes: ['image/png', 'image/jpeg', 'image/gif', 'image/webp'],
    shouldBeIgnored: () => false,
    onFiles() {},
  }),
  addProseMirrorPlugins() {
    const { editor, options } = this
    const picturesIn = (data: DataTransfer | null) =>
      [...(data?.files ?? [])].filter(({ type }) => options.allowedMimeTypes.includes(type))
    return [
      new Plugin({
        key: new PluginKey('FileHandlerExtension'),
        props: {
          handlePaste(_, { clipboardData }) {
            const files = picturesIn(clipboardData)
            if (!clipboardData || !files.length || options.shouldBeIgnored(clipboardData)) return false
            options.onFiles(editor, files, editor.state.selection.from)
            return true
          },
          handleDrop(view, event, _, isMove) {
            const files = isMove ? [] : picturesIn(event.dataTransfer)
            const place = files.length ? findDropPlace(view, event) : undefined
            if (place === undefined) return false
            event.preventDefault()
            options.onFiles(editor, files, place)
            return true
          },
        },
      }),
    ]
  },
})
