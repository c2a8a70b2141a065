/** What lets several people write in one text. */
import type { Extensions } from '@tiptap/core'
import type { Awareness } from 'y-protocols/awareness'
import type * as Y from 'yjs'
import { CaretsOfOthers, type CaretsOptions } from './carets-of-others'
import { EditorTrailingNodeExtension } from './hints'
import { SharedText } from './shared-text'

interface Input {
  doc: Y.Doc
  awareness: Awareness
  user: CaretsOptions['user']
}

export const SharedWriting = ({ doc, ...carets }: Input): Extensions => [
  SharedText.configure({ doc }),
  CaretsOfOthers.configure(carets),
  EditorTrailingNodeExtension,
]
