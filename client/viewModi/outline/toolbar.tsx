/** Over selected words: what can be done to them. */
import {
  component,
  directive,
  hexToRgba,
  type Observable,
  ObservableValue,
  peek,
  tavrikIsOnMobile,
  text,
} from '#client/core'
import { Button } from '#client/ui'
import { rectAtCharacter } from './editor/caret-lines'
import { insertMarkup, replaceRange } from './editor/text-edits'
import type { OutlineController } from './outline-controller'

/**
 * The button's own props, so that a tool can be spread onto it as it is.
 */
type Tool = Parameters<typeof Button>[0]
interface ToolbarProps {
  outline: OutlineController
  container$: Observable<HTMLElement | null>
  findPaintedText: () => Element | undefined
}

/** In pixels: its height, and the gap below it. */
const above = 35

export const SelectionToolbar = component<ToolbarProps>('tavrikOutlineToolbar', (props, scope) => {
  const { writing } = peek(props.outline$)
  const dialogs = scope.service('TavrikUiDialogService')
  // Changes only when a selection appears or disappears. While it merely grows or moves, nothing
  // renders anew and the bar is just placed again.
  const hasSelection$ = scope.DistinctObservableValue(() => {
    const { start, end } = writing.writing$.getValue()
    return start !== end && writing.focused$.getValue() !== null
  })
  /** Only while nobody draws the selection any more: it would stand in the way. */
  const isPressed$ = ObservableValue(false)
  // The press starts in the field, but its end is listened for on the document, since the pointer
  // may be let go outside of the field.
  scope.listen(writing.field, 'pointerdown', () => isPressed$.setValue(true))
  scope.listen(document, 'pointerup', () => isPressed$.setValue(false))
  // The words stay selected.
  const keepsFocus = directive((bar: HTMLElement) => {
    // Puts the bar over the first selected character, in coordinates of the container. If either
    // cannot be measured, the bar stays where it was.
    const place = () => {
      const painted = props.findPaintedText() as Element | undefined
      const container = peek(props.container$)?.getBoundingClientRect()
      const first = painted && rectAtCharacter(painted, peek(writing.writing$).start)
      if (!first || !container) return
      // Kept within the container: at a width of 600 and a bar of 280, a selection that starts at
      // 450 puts the bar at 320.
      const left = Math.min(Math.max(first.left - container.left, 0), container.width - bar.offsetWidth)
      // Characters 50 px below the container's edge put the bar at 15. At 10 px it would be at
      // -25, so it goes below the line instead: with a height of 20, at 10 + 20 + 5 = 35.
      const top = first.top - container.top - above
      // Must come before left: in left-to-right text both set the same side, and the later one
      // holds.
      bar.style.insetInlineStart = 'auto'
      bar.style.left = `${left}px`
      bar.style.top = `${top < 0 ? top + above + first.height + 5 : top}px`
    }
    place()
    // Without this a press on a button would take the focus from the field, and the bar would
    // vanish before the click.
    scope.listen(bar, 'mousedown', event => event.preventDefault())
    return writing.writing$.onChange(place)
  })

  // Makes a handler that reads the selection only when it is pressed, so it works on the words
  // selected by then.
  const mark =
    (prefix: string, postfix: string, addTrailingAndLeadingSpace = false) =>
    () =>
      writing.edit(insertMarkup(writing.read(), { prefix, postfix, addTrailingAndLeadingSpace }))
  const paint = (property: 'color' | 'background-color') => async (event: MouseEvent) => {
    // Read before the wait, because the browser clears currentTarget once the event has been
    // handled.
    const toggleElement = event.currentTarget as Element
    // Keeps the writing open while the dialog has the focus. A rejected dialog counts as no
    // colour, so the line that releases it is reached either way.
    writing.setKeepOpen(true)
    const options = { nullable: false, extendedPicker: true }
    const color = await dialogs.show('TavrikUiColorSelectDialog', options, { toggleElement }).catch(() => undefined)
    writing.setKeepOpen(false)
    if (!color) return
    // Read after the dialog, so that the edit builds on the text and selection of now.
    const now = writing.read()
    const tag = `<span style="${property}: ${hexToRgba(color, 1)};">`
    const words = now.text.slice(now.start, now.end)
    const painted = replaceRange(now, now.start, now.end, `${tag}${words}</span>`)
    // Right behind the words but before the closing tag: if the selection starts at 2, the tag has
    // 30 characters and the word 3, the caret goes to 35.
    const caret = now.start + tag.length + words.length
    writing.edit({ ...painted, start: caret, end: caret })
  }
  const tools = (): Tool[] => [
    { icon: 'bold', label: text('OUTLINE.BOLD'), keys: 'Ctrl+B', onPress: mark('**', '**') },
    { icon: 'italic', label: text('OUTLINE.ITALIC'), keys: 'Ctrl+I', onPress: mark('_', '_') },
    { icon: 'underline', label: text('OUTLINE.UNDERLINE'), keys: 'Ctrl+U', onPress: mark('++', '++') },
    { icon: 'strikethrough', label: text('OUTLINE.STRIKETHROUGH'), onPress: mark('~~', '~~') },
    { icon: 'code', label: text('OUTLINE.CODE'), onPress: mark('`', '`') },
    { icon: 'hash', label: text('PAGE_REFERENCE'), onPress: mark('[[', ']]', true) },
    { icon: 'palette', label: text('TEXT_COLOR'), onPress: event => void paint('color')(event) },
    { icon: 'highlight', label: text('BACKGROUND_COLOR'), onPress: event => void paint('background-color')(event) },
  ]
  // The bar leaves the document whenever one of these fails, so each return mounts it anew and
  // places it afresh.
  return () =>
    !tavrikIsOnMobile &&
    hasSelection$.getValue() &&
    !isPressed$.getValue() && (
      <div class="tavrik-outline__toolbar" role="toolbar" aria-label={text('OUTLINE.FORMAT')} ref={keepsFocus}>
        {tools().map(tool => (
          <Button key={tool.icon} kind="quiet" size="s" {...tool} />
        ))}
      </div>
    )
})
