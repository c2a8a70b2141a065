import type { Editor } from '@tiptap/core'
import { isEqual } from 'es-toolkit'
import { component, ignoreCancel, type Observable, peek, text } from '#client/core'
import { classes, Icon, iconOf, MenuDialog, type MenuItems } from '#client/ui'
import type { ExpressionNode } from '#shared/expressions/nodes'
import type { ExpressionPlaceholder } from '../placeholder'
import {
  copyExpressionAtPosition,
  deleteExpressionAtPosition,
  duplicateExpressionAtPosition,
  replaceExpressionAtPosition,
} from './chips'

interface ExpressionChipProps {
  editor: () => Editor | undefined
  expression: ExpressionNode
  getPosition: () => number | undefined
  /** Undefined while it is loading. */
  placeholder$: Observable<ExpressionPlaceholder | undefined>
  isDisabled$: Observable<boolean>
}

/** A value in a text. Pressed, it shows what can be done with it. */
export const ExpressionChip = component<ExpressionChipProps>('tavrikExpressionEditorPlaceholder', (props, scope) => {
  const { placeholder$, isDisabled$, getPosition } = props
  const expression = peek(props.expression$)
  const dialogs = scope.service('TavrikUiDialogService')
  /** Where it stands by now: the text around it may have changed while a dialog was open. */
  const withPlace = (act: (chip: { editor: Editor; position: number }) => void) => {
    const editor = props.editor()
    const position = getPosition()
    if (editor && !editor.isDestroyed && position !== undefined) act({ editor, position })
  }

  async function edit(getEditDialog: NonNullable<ExpressionPlaceholder['getEditDialog']>): Promise<void> {
    const edited = await getEditDialog({ expression }).open().catch(ignoreCancel)
    if (edited && !isEqual(edited, expression))
      withPlace(chip => replaceExpressionAtPosition({ ...chip, expression: edited }))
  }
  const items = (): MenuItems => {
    const placeholder = placeholder$.getValue()
    const getEditDialog = placeholder?.getEditDialog
    const isValid = Boolean(placeholder?.expression)
    return [
      getEditDialog && {
        title: text('EXPRESSIONS.EDIT'),
        icon: 'pencil',
        hasMore: true,
        onPress: () => void edit(getEditDialog),
      },
      isValid && { title: text('EXPRESSIONS.COPY'), icon: 'copy', onPress: () => withPlace(copyExpressionAtPosition) },
      isValid && {
        title: text('EXPRESSIONS.DUPLICATE'),
        icon: 'copy-plus',
        onPress: () => withPlace(chip => duplicateExpressionAtPosition({ ...chip, expression })),
      },
      'line',
      {
        title: text('EXPRESSIONS.DELETE'),
        icon: 'trash',
        isDanger: true,
        onPress: () => withPlace(deleteExpressionAtPosition),
      },
    ]
  }
  const open = (toggleElement: Element) => {
    if (!peek(isDisabled$))
      void dialogs.show(MenuDialog, { items, heading: peek(placeholder$)?.title }, { toggleElement })
  }
  const press = (event: KeyboardEvent) => {
    if (['Backspace', 'Delete'].includes(event.key) && !peek(isDisabled$)) withPlace(deleteExpressionAtPosition)
    else if (['Enter', ' '].includes(event.key)) open(event.currentTarget as Element)
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  return () => {
    const placeholder = placeholder$.getValue()
    const isInvalid = placeholder && !placeholder.expression
    const icon = iconOf(placeholder?.icon)
    return (
      // biome-ignore lint/a11y/useSemanticElements: some browsers drag no button, and show no caret beside one
      <span
        role="button"
        tabIndex={isDisabled$.getValue() ? -1 : 0}
        aria-haspopup="menu"
        class={classes(
          'tavrik-expression-chip',
          !placeholder && 'tavrik-expression-editor-placeholder--loading',
          isInvalid && 'tavrik-expression-editor-placeholder--invalid',
        )}
        onClick={event => open(event.currentTarget)}
        onKeyDown={press}
      >
        {icon && <Icon name={icon} />}
        <span class="ui-truncate" dir="auto">
          {placeholder?.title ?? '…'}
        </span>
      </span>
    )
  }
})
