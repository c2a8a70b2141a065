/**
 * The editor of documents without a screen: its own extensions, keys and commands over a stand-in for the page, so that
 * thousands of runs take minutes. Never draws.
 */
import { Editor } from '@tiptap/core'
import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { type EditorState, type PluginView, Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import type { Awareness } from 'y-protocols/awareness'
import type * as Y from 'yjs'
import { EditorCommonExtensions } from '../../client/documents/schema/common-extensions'
import { SharedWriting } from '../../client/documents/schema/shared-writing'

/** What extensions ask for when they are made. Pictures and links, which use them, are not written here. */
const services = { service: () => ({}) } as never

/** Extensions ask which keys their device has. Node.js 20 does not say, and others here must not take it for a browser. */
function onSomeDevice<T>(make: () => T): T {
  const isKnown = 'navigator' in globalThis
  if (!isKnown)
    Object.defineProperty(globalThis, 'navigator', { value: { platform: '', userAgent: '' }, configurable: true })
  try {
    return make()
  } finally {
    if (!isKnown) Reflect.deleteProperty(globalThis, 'navigator')
  }
}

/** As much of the library's view as plugins need. */
function openView(editor: Editor) {
  let plugins: PluginView[] = []
  const view = {
    state: editor.state.reconfigure({ plugins: onSomeDevice(() => editor.extensionManager.plugins) }),
    editable: true,
    composing: false,
    isDestroyed: false,
    dom: {
      addEventListener() {},
      removeEventListener() {},
      querySelectorAll: () => [],
      getElementsByClassName: () => [],
    },
    hasFocus: () => true,
    focus() {},
    dispatch: editor.extensionManager.dispatchTransaction(change =>
      Reflect.get(editor, 'dispatchTransaction').call(editor, change),
    ),
    updateState(state: EditorState) {
      const before = view.state
      view.state = state
      for (const plugin of plugins) plugin.update?.(view as unknown as EditorView, before)
    },
    someProp(name: string, ask: (prop: unknown) => unknown) {
      for (const { props } of view.state.plugins) {
        const prop = (props as Record<string, unknown>)[name]
        const answer = prop === undefined ? undefined : ask(prop)
        if (answer) return answer
      }
      return undefined
    },
    destroy() {
      view.isDestroyed = true
      for (const plugin of plugins) plugin.destroy?.()
    },
  }
  const asView = view as unknown as EditorView
  Object.assign(editor, { editorView: view })
  plugins = view.state.plugins.flatMap(({ spec }) => spec.view?.(asView) ?? [])
  return asView
}

const codes: Readonly<Record<string, number>> = { Enter: 13, Backspace: 8, Tab: 9 }

export function openEditor(doc: Y.Doc, awareness: Awareness, name: string) {
  const editor = new Editor({
    element: null,
    enablePasteRules: false,
    content: { type: 'doc', content: [{ type: 'paragraph' }] },
    extensions: [
      ...EditorCommonExtensions({ workspace: { id: 1 } as never, scope: services }),
      ...SharedWriting({ doc, awareness, user: { id: 1, name, color: '#34c77c' } }),
    ],
  })
  const view = openView(editor)
  const { schema } = editor
  const findLines = () => {
    const lines: { line: Node; start: number }[] = []
    view.state.doc.descendants((line, position) => {
      if (line.isTextblock) lines.push({ line, start: position + 1 })
    })
    return lines
  }
  function replace(words: string): void {
    const { from, to } = view.state.selection
    if (!view.someProp('handleTextInput', take => take(view, from, to, words, () => view.state.tr.insertText(words))))
      view.dispatch(view.state.tr.insertText(words, from, to))
  }
  return {
    editor,
    findLines,
    select(from: number, to = from) {
      const { doc, tr } = view.state
      view.dispatch(tr.setSelection(TextSelection.between(doc.resolve(from), doc.resolve(to))))
    },
    /** Letter by letter, as it shows in the shared text. */
    type(words: string) {
      for (const letter of words) replace(letter)
    },
    /** Such as "Shift-Mod-8". */
    press(keys: string) {
      const [key = '', ...held] = keys.split('-').reverse()
      const event = {
        key,
        keyCode: codes[key] ?? key.toUpperCase().charCodeAt(0),
        ctrlKey: held.includes('Mod'),
        shiftKey: held.includes('Shift'),
        altKey: held.includes('Alt'),
        metaKey: false,
        preventDefault() {},
      }
      return view.someProp('handleKeyDown', take => take(view, event as KeyboardEvent)) === true
    },
    /** As the library reads a plain text. */
    paste(lines: readonly string[]) {
      const made = lines.map(line => schema.node('paragraph', null, line ? [schema.text(line)] : []))
      view.dispatch(view.state.tr.replaceSelection(Slice.maxOpen(Fragment.from(made))))
    },
    cut() {
      const slice = view.state.selection.content()
      view.dispatch(view.state.tr.deleteSelection())
      return slice
    },
    put(slice: Slice) {
      view.dispatch(view.state.tr.replaceSelection(slice).setMeta('uiEvent', 'paste'))
    },
    goToEnd: () => view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc))),
    getWords: () => findLines().map(({ line }) => line.textContent),
    destroy() {
      editor.destroy()
    },
  }
}
export type WritingEditor = ReturnType<typeof openEditor>
