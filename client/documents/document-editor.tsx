import { Editor } from '@tiptap/core'
import { Selection, TextSelection } from '@tiptap/pm/state'
import {
  ClipboardService,
  carryOut,
  component,
  directive,
  listenDuringPress,
  type ObservableValue,
  peek,
  pressKey,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import { isCopiedText } from '#client/rich-text/clipboard'
import { MenuDialog, typingFor, whenComposed } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { DocumentClipboard, writePlainCells } from './clipboard'
import { EditorCommonExtensions } from './schema/common-extensions'
import { Placeholder } from './schema/hints'
import { SharedWriting } from './schema/shared-writing'
import type { SyncedDocument } from './sync/document-editor-logic'
import { itemsForGrip } from './tables/table-actions'

/** What others see of whoever is here. */
export interface PresentUser {
  id: number
  name: string
  /** One of the palette. */
  color: string
}

interface DocumentEditorProps {
  workspace: Workspace
  synced: SyncedDocument
  user: PresentUser
  canEdit$: ObservableValue<boolean | null>
  /** Set again after each change. */
  editor$: ObservableValue<Editor | null>
}

/** The text itself. It is made once, and follows what its user may do. */
export const DocumentEditor = component<DocumentEditorProps>('tavrikDocumentEditor', (props, scope) => {
  const { canEdit$, editor$ } = props
  const workspace = peek(props.workspace$)
  const { doc, awareness } = peek(props.synced$)
  const dialogs = scope.service('TavrikUiDialogService')
  const files = scope.service('TavrikFileService')

  const appear = directive<HTMLElement>(element => {
    const life = scope.child('editor')
    let isPasting = false
    const editor: Editor = new Editor({
      element,
      editable: peek(canEdit$) === true,
      extensions: [
        ...EditorCommonExtensions({
          workspace,
          scope: life,
          onGrip(kind, grip, edited) {
            const items = () => itemsForGrip(edited, kind, grip.dataset.index === '0')
            carryOut(dialogs.show(MenuDialog, { items }, { toggleElement: grip }))
          },
        }),
        Placeholder.configure({ text: () => text(tavrikIsOnMobile ? 'DOCUMENT.TAP_HERE' : 'DOCUMENT.START_TYPING') }),
        ...SharedWriting({ doc, awareness, user: peek(props.user$) }),
        DocumentClipboard.configure({ documentUuid: workspace.uuid }),
      ],
      editorProps: {
        attributes: {
          class: 'flex-one ui-prose',
          role: 'textbox',
          'aria-multiline': 'true',
          'aria-label': workspace.name,
          dir: 'auto',
        },
        /**
         * Where nothing is left to be restored, the library drops the shift key, which browsers on a Mac do not write
         * into the letter: then it would take back.
         */
        handleKeyDown: (_, { key, shiftKey, ctrlKey, metaKey }) =>
          key === 'z' && shiftKey && (ctrlKey || metaKey) && !editor.can().redo(),
        /**
         * Words come without the looks that they had in other programs, in cells where they stood in such. What was copied out
         * of a text of ours comes whole.
         */
        handlePaste(view, event) {
          const { clipboardData } = event
          if (isPasting || !clipboardData || files.shouldPastedTextBeIgnored(clipboardData)) return false
          if (isCopiedText(clipboardData.getData('text/html'))) return false
          const cells = writePlainCells(clipboardData)
          isPasting = true
          try {
            if (cells) view.pasteHTML(cells, event)
            else view.pasteText(ClipboardService.readText({ clipboardData }), event)
          } finally {
            isPasting = false
          }
          return true
        },
      },
    })
    // The toolbar follows once a frame, however fast somebody types.
    let frame = 0
    const tell = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => !editor.isDestroyed && editor$.setValue(editor))
    }
    for (const event of ['transaction', 'selectionUpdate', 'focus', 'blur'] as const) editor.on(event, tell)
    editor$.setValue(editor)
    /** "- " begins a list, for instance. */
    function typeLetter({ view }: Editor, letter: string): void {
      const { from, to } = view.state.selection
      const insertion = view.state.tr.insertText(letter, from, to)
      if (!view.someProp('handleTextInput', handle => handle(view, from, to, letter, () => insertion)))
        view.dispatch(insertion)
    }
    const takeTyping = () => {
      const typing = editor.isDestroyed ? undefined : typingFor(workspace.uuid)
      if (!typing) return
      editor.view.focus()
      for (const letter of typing.take()) {
        if (letter === '\n') pressKey(editor.view.dom, 'Enter')
        else typeLetter(editor, letter)
      }
    }
    // Once the shared text stands in it.
    life.after(0, () => {
      scope.service('ApplicationEventBus').emit('tavrik-document-shown', { workspaceId: workspace.id })
      whenComposed(takeTyping)
    })
    const stop = canEdit$.onChange(canEdit => {
      editor.setEditable(canEdit === true, false)
      tell()
    })
    return () => {
      stop()
      cancelAnimationFrame(frame)
      if (peek(editor$) === editor) editor$.setValue(null)
      editor.destroy()
      life.end()
    }
  })
  scope.own(() => peek(props.synced$).destroy())

  /** Beside a line the pointer means its nearer end. Below the last one there is nothing, and it means the end of that. */
  function select({ view }: Editor, { clientX, clientY }: MouseEvent, isMore: boolean): void {
    const { doc, selection, tr } = view.state
    const { left, right, top } = view.dom.getBoundingClientRect()
    const bottom = view.dom.lastElementChild?.getBoundingClientRect().bottom ?? top
    const beside = { left: Math.min(Math.max(clientX, left + 1), right - 1), top: Math.max(clientY, top + 1) }
    const place = doc.resolve((clientY < bottom ? view.posAtCoords(beside)?.pos : undefined) ?? doc.content.size)
    // Never a picture: the next letter would replace it.
    const caret = Selection.findFrom(place, 1, true) ?? Selection.findFrom(place, -1, true)
    if (caret) view.dispatch(tr.setSelection(isMore ? TextSelection.between(selection.$anchor, caret.$head) : caret))
  }

  /** The browser selects only from a press on the text itself. */
  function press(event: MouseEvent): void {
    const editor = peek(editor$)
    if (event.target !== event.currentTarget || event.button !== 0 || !editor?.isEditable) return
    event.preventDefault()
    editor.view.focus()
    select(editor, event, event.shiftKey)
    const drag = scope.child('drag')
    listenDuringPress<MouseEvent>(drag, document, 'mousemove', moved => {
      if (moved.buttons && !editor.isDestroyed) select(editor, moved, true)
      else drag.end()
    })
    listenDuringPress(drag, document, 'mouseup', () => drag.end())
  }
  return () => (
    // biome-ignore lint/a11y/noStaticElementInteractions: only a larger target for the text inside it
    <div class="tavrik-document__text" ref={appear} onMouseDown={press} />
  )
})
