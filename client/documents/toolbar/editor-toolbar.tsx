import type { Editor } from '@tiptap/core'
import { Fragment } from 'preact'
import { component, ignoreCancel, type Observable, peek, text } from '#client/core'
import { Button, classes, isFocusFree, MenuToggle } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { type EditorOption, EditorOptions, editorOptionTags } from './editor-options'

interface ToolbarProps {
  /** Set again after each change, so that the buttons follow. */
  editor$: Observable<Editor | null>
  workspace$: Observable<Workspace>
}

const groups = editorOptionTags.map(tag => ({ tag, options: EditorOptions.filter(option => option.tag === tag) }))
const ctrl = /Mac|iP(hone|ad)/.test(navigator.platform) ? '⌘' : 'Ctrl '

/** Of a dialog. */
const maxClosingFrames = 60

/** What can be done with the text, in groups. */
export const DocumentEditorToolbar = component<ToolbarProps>(
  'tavrikDocumentEditorToolbar',
  ({ editor$, workspace$ }, scope) => {
    async function run(option: EditorOption, button: Element): Promise<void> {
      const editor = peek(editor$)
      if (!editor) return
      if (option.opensDialog) editor.view.dom.blur()
      try {
        await option.action({ button, editor, workspace: peek(workspace$), scope })
      } catch (reason) {
        ignoreCancel(reason)
      }
      if (!option.opensDialog) return
      // The dialog keeps the focus until it is gone. What people write on with may also be elsewhere by then, as in a chat.
      const canFocus = () => isFocusFree() || document.activeElement === button
      for (let frame = 0; frame < maxClosingFrames && !canFocus(); frame++) await new Promise(requestAnimationFrame)
      if (canFocus() && !editor.isDestroyed) editor.view.focus()
    }
    const drawButton = (option: EditorOption) => {
      const editor = editor$.getValue()
      const { titleTranslateId, icon, keys, repeats, isActive, isDisabled } = option
      return (
        <Button
          key={icon}
          kind="quiet"
          icon={icon}
          label={text(titleTranslateId)}
          keys={keys && ctrl + keys}
          repeats={repeats}
          aria-pressed={isActive && editor ? isActive(editor) : undefined}
          disabled={!editor || isDisabled?.(editor)}
          onPress={({ currentTarget }) => void run(option, currentTarget as Element)}
        />
      )
    }
    /** Of alignments one holds at a time: where the bar is short, they share a button. */
    function drawChoice(options: readonly EditorOption[]) {
      const editor = editor$.getValue()
      const isChosen = ({ isActive }: EditorOption) => Boolean(editor && isActive?.(editor))
      const chosen = options.find(isChosen) ?? options[0]
      const items = () =>
        options.map(option => ({
          title: text(option.titleTranslateId),
          icon: option.icon,
          isSelected: isChosen(option),
          onPress: () => void run(option, document.body),
        }))
      return (
        chosen && (
          <div class="ui-toolbar__group tavrik-document__choice">
            <MenuToggle items={items}>
              <Button kind="quiet" icon={chosen.icon} label={text(chosen.titleTranslateId)} disabled={!editor} />
            </MenuToggle>
          </div>
        )
      )
    }
    return () =>
      groups.map(({ tag, options }) => (
        <Fragment key={tag}>
          <div class={classes('ui-toolbar__group', tag === 'alignment' && 'tavrik-document__choices')}>
            {options.map(drawButton)}
          </div>
          {tag === 'alignment' && drawChoice(options)}
        </Fragment>
      ))
  },
)
