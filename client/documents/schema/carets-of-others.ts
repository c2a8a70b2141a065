/** The carets of colleagues in the text: whose they are, and that the editor never takes them for words. */
import { Extension } from '@tiptap/core'
import { DOMParser, type ParseRule } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import type { Awareness } from 'y-protocols/awareness'
import { readNativeCaret } from '../sync/native-caret'
import { isHeard, type LetterBefore } from './places'
import { isFromOthers, sharedIn } from './shared-text'

interface Person {
  id?: number
  name?: string
  color?: string
}
export interface CaretsOptions {
  awareness: Awareness | null
  /** Whose caret this is. */
  user: Person
}
/** As others hear of it. */
interface Selected {
  anchor: LetterBefore
  head: LetterBefore
}

const key = new PluginKey<DecorationSet>('caretsOfOthers')

function draw(state: EditorState, awareness: Awareness): DecorationSet {
  const { findPosition } = sharedIn(state)
  const drawn = [...awareness.getStates()].flatMap(([client, { cursor, user }]) => {
    if (client === awareness.clientID || !cursor || !isHeard(awareness.doc, cursor.head)) return []
    const [from = 0, to = 0] = [cursor.anchor, cursor.head].map(findPosition).sort((one, other) => one - other)
    const looks = { class: 'ui-peer-selection', 'data-color': String(user?.color) }
    return [
      Decoration.widget(findPosition(cursor.head), () => drawCaret(user ?? {}), { key: String(client), side: 10 }),
      ...(from < to ? [Decoration.inline(from, to, looks, { inclusiveEnd: true })] : []),
    ]
  })
  return DecorationSet.create(state.doc, drawn)
}

function tellCaret(view: EditorView, awareness: Awareness): void {
  const { selection } = view.state
  const { findPlace } = sharedIn(view.state)
  const known = awareness.getLocalState()
  if (!known) return
  const cursor: Selected | null = view.hasFocus()
    ? { anchor: findPlace(selection.anchor), head: findPlace(selection.head) }
    : null
  if (JSON.stringify(known.cursor ?? null) !== JSON.stringify(cursor)) awareness.setLocalStateField('cursor', cursor)
}

function drawCaret({ name, color }: { name?: string; color?: string }): HTMLElement {
  const caret = Object.assign(document.createElement('span'), { className: 'ui-peer' })
  caret.dataset.color = color
  caret.append(Object.assign(document.createElement('span'), { textContent: name ?? '' }))
  return caret
}

/** What the editor itself puts into a line that ends with a caret. */
const isDrawn = (node: Node | null): boolean =>
  !node || (node instanceof Element && node.matches('[class*="ProseMirror-"]') && isDrawn(node.nextSibling))

/**
 * On phones the browser begins a new line by itself, and the editor reads what came of it. The `br` that holds an empty line
 * open is no break of the user's, also where the caret of a colleague stands behind it.
 */
const holdsLineOpen: ParseRule = {
  tag: 'br',
  ignore: true,
  getAttrs: line => (!line.previousSibling && isDrawn(line.nextSibling) ? null : false),
}

/** A name covers words of the line above. So it goes soon after its caret has come to rest. */
export const CaretsOfOthers = Extension.create<CaretsOptions>({
  name: 'caretsOfOthers',
  addOptions: () => ({ awareness: null, user: {} }),
  addProseMirrorPlugins() {
    const { options } = this
    const { schema } = this.editor
    const awareness = options.awareness as Awareness
    const places = new WeakMap<Element, string>()
    return [
      new Plugin<DecorationSet>({
        key,
        state: {
          init: () => DecorationSet.empty,
          apply: (change, drawn, _, state) =>
            change.getMeta(key) || isFromOthers(change)
              ? draw(state, awareness)
              : drawn.map(change.mapping, change.doc),
        },
        props: {
          decorations: state => key.getState(state),
          domParser: new DOMParser(schema, [holdsLineOpen, ...DOMParser.fromSchema(schema).rules]),
        },
        view: view => {
          const { dom } = view
          const carets = dom.getElementsByClassName('ui-peer')
          const tell = () => tellCaret(view, awareness)
          const follow = ({ added, updated, removed }: Record<'added' | 'updated' | 'removed', number[]>) => {
            if ([...added, ...updated, ...removed].every(client => client === awareness.clientID)) return
            readNativeCaret()
            view.dispatch(view.state.tr.setMeta(key, true))
          }
          awareness.setLocalStateField('user', options.user)
          awareness.on('change', follow)
          for (const event of ['focusin', 'focusout']) dom.addEventListener(event, tell)
          return {
            destroy() {
              awareness.off('change', follow)
              for (const event of ['focusin', 'focusout']) dom.removeEventListener(event, tell)
              if (awareness.getLocalState()) awareness.setLocalStateField('cursor', null)
            },
            update() {
              tell()
              for (const caret of carets) {
                // The caret goes on with the words before it: the same element stands behind more of them.
                const place = caret.previousSibling?.textContent ?? ''
                if (places.get(caret) === place) continue
                places.set(caret, place)
                const name = caret.firstElementChild as HTMLElement
                caret.classList.remove('ui-peer--at-edge')
                const isCut = name.getBoundingClientRect().right > dom.getBoundingClientRect().right
                caret.classList.toggle('ui-peer--at-edge', isCut)
                for (const animation of name.getAnimations()) animation.currentTime = 0
              }
            },
          }
        },
      }),
    ]
  },
})
