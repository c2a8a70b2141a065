/** On touch screens: what other keyboards have keys for. It stands over the keyboard while a block is written. */
import { component, directive, peek, text } from '#client/core'
import { Button, MenuDialog } from '#client/ui'
import { blockMenu } from './block-menu'
import { hasChildren } from './notes/tree'
import type { OutlineController } from './outline-controller'

type Tool = Parameters<typeof Button>[0]
interface KeyboardBarProps {
  outline: OutlineController
  onSuggest: (trigger: string) => void
}

export const KeyboardBar = component<KeyboardBarProps>('tavrikOutlineKeyboardBar', ({ outline$, onSuggest }, scope) => {
  const outline = peek(outline$)
  const { writing, steps, take, notes } = outline
  const written = () => writing.focused$.getValue()
  // The keyboard stays.
  const keepsFocus = directive((bar: HTMLElement) => scope.listen(bar, 'mousedown', event => event.preventDefault()))
  const changeDepth = (way: 1 | -1) => () => {
    const uuid = peek(writing.focused$)
    if (uuid) take(({ root }) => steps().changeDepth(root, uuid, way))
  }
  const move = (way: 1 | -1) => () => {
    const uuid = peek(writing.focused$)
    const entry = notes.get(uuid ?? undefined)
    if (!uuid || !entry) return
    if (hasChildren(notes, entry)) outline.collapseEntry(uuid)
    take(shown => steps().move(shown, uuid, way))
  }
  const remove = () => {
    const uuid = peek(writing.focused$)
    if (uuid) take(() => steps().archive(uuid))
  }
  async function openMenu(event: MouseEvent): Promise<void> {
    const entry = notes.get(peek(writing.focused$) ?? undefined)
    if (!entry) return
    const input = { items: () => blockMenu(scope, outline, entry), heading: outline.textOf(entry) }
    writing.close()
    const toggleElement = event.currentTarget as Element
    await Promise.allSettled([scope.service('TavrikUiDialogService').show(MenuDialog, input, { toggleElement })])
  }
  const tools = (isTitle: boolean): (Tool & { name: string })[] => [
    {
      name: 'outdent',
      icon: 'indent-decrease',
      label: text('OUTLINE.OUTDENT'),
      disabled: isTitle,
      repeats: true,
      onPress: changeDepth(-1),
    },
    {
      name: 'indent',
      icon: 'indent-increase',
      label: text('OUTLINE.INDENT'),
      disabled: outline.isIndentationRightDisabled(written()),
      repeats: true,
      onPress: changeDepth(1),
    },
    {
      name: 'up',
      icon: 'arrow-up',
      label: text('OUTLINE.MOVE_UP'),
      disabled: isTitle,
      repeats: true,
      onPress: move(-1),
    },
    {
      name: 'down',
      icon: 'arrow-down',
      label: text('OUTLINE.MOVE_DOWN'),
      disabled: isTitle,
      repeats: true,
      onPress: move(1),
    },
    { name: 'slash', icon: 'slash', label: text('OUTLINE.INSERT'), onPress: () => onSuggest('/') },
    { name: 'page', icon: 'hash', label: text('PAGE_REFERENCE'), onPress: () => onSuggest('[[|]]') },
    {
      name: 'undo',
      icon: 'arrow-back-up',
      label: text('BUTTONS.UNDO'),
      repeats: true,
      onPress: () => outline.revert('undo'),
    },
    { name: 'delete', icon: 'trash', label: text('BUTTONS.DELETE'), disabled: isTitle, onPress: remove },
    {
      name: 'more',
      icon: 'dots',
      label: text('OUTLINE.BLOCK_MENU'),
      disabled: isTitle,
      onPress: event => void openMenu(event),
    },
    { name: 'done', icon: 'check', label: text('OUTLINE.DONE'), onPress: writing.close },
  ]
  return () => {
    notes.version$.getValue()
    const isTitle = written() === outline.root$.getValue()?.uuid
    return (
      <div class="tavrik-outline__keyboard-bar" role="toolbar" aria-label={text('OUTLINE.KEYS')} ref={keepsFocus}>
        {tools(isTitle).map(({ name, ...tool }) => (
          <Button key={name} kind="quiet" {...tool} />
        ))}
      </div>
    )
  }
})
