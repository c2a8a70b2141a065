/**
 * What lets several people write in one text, in the order in which the library has to ask it. Nobody's words vanish, none stand
 * there twice, a step back takes only one's own, and all devices end with the same text: what that takes of the text alone lies
 * in `SharedUtils/documents`.
 */
import type { Extensions } from '@tiptap/core'
import { Collaboration } from '@tiptap/extension-collaboration'
import { CollaborationCaret, type CollaborationCaretOptions } from '@tiptap/extension-collaboration-caret'
import type { Awareness } from 'y-protocols/awareness'
import type * as Y from 'yjs'
import { WritingAmongOthers } from './among-others'
import { CaretsOfOthers } from './carets-of-others'
import { EditorTrailingNodeExtension } from './hints'
import { LinesOfOthers } from './lines-of-others'

interface Input extends Partial<Pick<CollaborationCaretOptions, 'user' | 'render' | 'selectionRender'>> {
  doc: Y.Doc
  awareness: Awareness
}

export const SharedWriting = ({ doc, awareness, ...carets }: Input): Extensions => [
  Collaboration.configure({ document: doc }),
  CollaborationCaret.configure({ provider: { awareness }, ...carets }),
  CaretsOfOthers,
  EditorTrailingNodeExtension,
  WritingAmongOthers,
  LinesOfOthers.configure({ awareness }),
]
