/** The carets of colleagues in the text: whose they are, and that the editor never takes them for words. */
import { Extension } from '@tiptap/core'
import { DOMParser, type ParseRule } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'

export function drawCaret({ name, color }: { name?: string; color?: string }): HTMLElement {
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
export const CaretsOfOthers = Extension.create({
  name: 'caretsOfOthers',
  addProseMirrorPlugins() {
    const { schema } = this.editor
    const places = new WeakMap<Element, string>()
    return [
      new Plugin({
        key: new PluginKey('caretsOfOthers'),
        props: { domParser: new DOMParser(schema, [holdsLineOpen, ...DOMParser.fromSchema(schema).rules]) },
        view: ({ dom }) => {
          const carets = dom.getElementsByClassName('ui-peer')
          return {
            update() {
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
