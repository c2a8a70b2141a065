/** What typing and copying do, the same in all formatted texts. */
import { InputRule } from '@tiptap/core'
import { OrderedList } from '@tiptap/extension-list'

export { TextClipboard } from './text-clipboard'

/**
 * A list begins with its 1, or goes on right below. Other numbers are days: “22. January” became a list and lost its 22, and
 * the line below got the next day.
 */
export const NumberedList = OrderedList.extend({
  addInputRules() {
    const { type } = this
    return (this.parent?.() ?? []).map(
      ({ find, handler, undoable }) =>
        new InputRule({
          find,
          undoable,
          handler(typed) {
            const number = Number(typed.match[1])
            const line = typed.state.doc.resolve(typed.range.from)
            const above = typed.state.doc.resolve(line.before()).nodeBefore
            const goesOn = above?.type === type && above.childCount + above.attrs.start === number
            return number === 1 || goesOn ? handler(typed) : null
          },
        }),
    )
  },
})
