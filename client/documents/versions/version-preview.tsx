import { Editor } from '@tiptap/core'
import type * as Y from 'yjs'
import { component, directive, peek, text } from '#client/core'
import type { Workspace } from '#contract/lists'
import { readDocument } from '#shared/documents/lines'
import { EditorCommonExtensions } from '../schema/common-extensions'
import { openSnapshot } from './revert'

interface VersionPreviewProps {
  workspace: Workspace
  snapshot: Uint8Array
}

/** A document as it was, to be read only. */
export const VersionPreview = component<VersionPreviewProps>(
  'tavrikDocumentVersionPreview',
  ({ workspace$, snapshot$ }, scope) => {
    let editor: Editor | undefined
    const write = (doc: Y.Doc) => {
      if (!editor) return
      const { content } = editor.schema.nodeFromJSON(readDocument(doc))
      const { tr } = editor.state
      editor.view.dispatch(tr.replaceWith(0, tr.doc.content.size, content))
      doc.destroy()
    }
    const appear = directive<HTMLElement>(element => {
      const life = scope.child('version')
      editor = new Editor({
        element,
        editable: false,
        extensions: EditorCommonExtensions({ workspace: peek(workspace$), scope: life }),
        editorProps: { attributes: { class: 'ui-prose', 'aria-label': text('DOCUMENT.VERSION'), dir: 'auto' } },
      })
      const stop = snapshot$.stream(snapshot => write(openSnapshot(snapshot)))
      return () => {
        stop()
        editor?.destroy()
        editor = undefined
        life.end()
      }
    })
    return () => <div class="tavrik-document__text" ref={appear} />
  },
)
