import './categories-editor.css'
import type { TargetedKeyboardEvent } from 'preact'
import { component, directive, ignoreCancel, type Observable, ObservableValue, peek, text } from '#client/core'
import { Button, ColorPicker, DragHandle, Icon, isConfirmed, Sortable } from '#client/ui'
import type { Category } from '#contract/lists'
import { addCategories } from '#shared/elements/add-categories'
import type { TaskData } from '#shared/tasks/tasks'
import { createUUID } from '#shared/utils/random'
import { changeCategory, isShown, orderCategories, readNames, removeCategory } from './edited-categories'

interface CategoriesEditorProps {
  /** Read once. */
  initialCategories?: readonly Category[]
  /** Hears of every change that the user makes. A name that is typed and not yet added is among the categories. */
  onChange: (categories: readonly Category[]) => void
  showColors?: boolean
  /** Without it no category is protected. */
  taskData$?: Observable<TaskData | null>
  isReadOnly?: boolean
}

/** Renames, colours, orders, adds and removes the categories of a field. Saves nothing itself. */
export const CategoriesEditor = component<CategoriesEditorProps>('tavrikCategoriesEditor', (props, scope) => {
  const { onChange, showColors$ } = props
  const categories$ = ObservableValue<readonly Category[]>(peek(props.initialCategories$) ?? [])
  const typed$ = ObservableValue('')
  let newInput: HTMLInputElement | undefined
  /** A new one keeps its identity while it is typed: another field may refer to it already. */
  let uuidOfNew = createUUID()

  function withTyped(): readonly Category[] {
    const name = peek(typed$).trim()
    if (!name) return peek(categories$)
    return addCategories(peek(categories$), [name]).map((category, index, { length }) =>
      index === length - 1 && category.id === undefined ? { ...category, uuid: uuidOfNew } : category,
    )
  }
  const tell = () => onChange(withTyped())
  function set(categories: readonly Category[]): void {
    categories$.setValue(categories)
    tell()
  }
  function type(typed: string): void {
    typed$.setValue(typed)
    tell()
  }
  function add(): void {
    if (!peek(typed$).trim()) return
    const added = withTyped()
    uuidOfNew = createUUID()
    typed$.setValue('')
    set(added)
    newInput?.focus()
  }

  async function paste(event: ClipboardEvent): Promise<void> {
    const pasted = event.clipboardData?.getData('text/plain') ?? ''
    const names = readNames(pasted)
    if (names.length < 2) return
    event.preventDefault()
    const count = names.length
    const question = scope.service('TavrikConfirmService').confirm({
      title: text('DETAILS_VIEW.CHECKLIST.PASTED_MULTIPLE_LINES.TITLE', { count }),
      text: text('PASTE_MULTIPLE_CATEGORIES_CONFIRMATION.TEXT'),
      okButtonText: text('PASTE_MULTIPLE_CATEGORIES_CONFIRMATION.ADD_CATEGORIES_BUTTON', { count }),
      cancelButtonText: text('DETAILS_VIEW.CHECKLIST.PASTED_MULTIPLE_LINES.CONTINUE_EDITING_BUTTON'),
      okButtonClass: 'tavrik-button--primary',
    })
    if (await isConfirmed(question)) set(addCategories(peek(categories$), names))
    else type(`${peek(typed$)}${names.join(' ')}`)
    newInput?.focus()
  }

  /** Enter ends a name. The form around is not to be saved by it. */
  const takesEnter =
    (action: (input: HTMLInputElement) => void) => (event: TargetedKeyboardEvent<HTMLInputElement>) => {
      if (event.key !== 'Enter' || event.isComposing) return
      event.preventDefault()
      event.stopPropagation()
      action(event.currentTarget)
    }
  const takes = directive<HTMLInputElement>(
    element => {
      newInput = element
    },
    element => scope.listen<ClipboardEvent>(element, 'paste', event => void paste(event).catch(ignoreCancel)),
  )

  function renderRow(category: Category) {
    const { uuid, name, colorHex } = category
    const isReadOnly = props.isReadOnly$.getValue()
    const task = props.taskData$?.getValue()
    const role = (uuid === task?.todo?.uuid && 'TODO') || (uuid === task?.done?.uuid && 'DONE')
    const removal = role
      ? text(`CONTROLS.CATEGORIES.${role}_CATEGORY_REMOVE_BUTTON_TITLE`)
      : text('CONTROLS.CATEGORIES.REMOVE_BUTTON_TITLE')
    return (
      <div class="tavrik-categories-editor__row">
        {!isReadOnly && <DragHandle name={name} />}
        {showColors$.getValue() !== false && (
          <ColorPicker
            value={colorHex}
            label={text('CONTROLS.CATEGORIES.COLOR', { name })}
            onChange={color => color && set(changeCategory(peek(categories$), uuid, { colorHex: color }))}
          />
        )}
        <input
          dir="auto"
          // Not bound: blanks at the end stay while the next word is on its way.
          defaultValue={name}
          readOnly={isReadOnly}
          aria-label={text('PLACES.NAME')}
          onInput={({ currentTarget }) => {
            const typed = currentTarget.value.trim()
            if (typed) set(changeCategory(peek(categories$), uuid, { name: typed }))
          }}
          onKeyDown={takesEnter(input => input.blur())}
          onBlur={({ currentTarget }) => {
            const current = peek(categories$).find(each => each.uuid === uuid)
            currentTarget.value = current?.name ?? name
          }}
        />
        {role && (
          <span class="ui-meta">
            <Icon name="lock" />
            {text(`NEW_LIST_TEMPLATE.STAGE_CATEGORIES.${role}`)}
          </span>
        )}
        {!isReadOnly && (
          <Button
            kind="quiet"
            size="s"
            icon="x"
            label={removal}
            disabled={Boolean(role)}
            onPress={() => set(removeCategory(peek(categories$), uuid, new Date().toISOString()))}
          />
        )}
      </div>
    )
  }

  return () => {
    const shown = categories$.getValue().filter(isShown)
    const isReadOnly = props.isReadOnly$.getValue()
    return (
      <div class="tavrik-categories-editor">
        {!shown.length && isReadOnly && (
          <p class="tavrik-categories-editor__row ui-muted">{text('CONTROLS.CATEGORIES.NO_CATEGORIES_AVAILABLE')}</p>
        )}
        <Sortable
          items={shown}
          axis="y"
          isDisabled={isReadOnly}
          onDrop={({ target }) => set(orderCategories(peek(categories$), target))}
        >
          {renderRow}
        </Sortable>
        {!isReadOnly && (
          <div class="tavrik-categories-editor__row tavrik-categories-editor__row--new">
            <Icon name="plus" />
            <input
              dir="auto"
              ref={takes}
              value={typed$.getValue()}
              placeholder={text('CONTROLS.CATEGORIES.NEW_CATEGORY_PLACEHOLDER')}
              aria-label={text('CONTROLS.CATEGORIES.NEW_CATEGORY_PLACEHOLDER')}
              onInput={({ currentTarget }) => type(currentTarget.value)}
              onKeyDown={takesEnter(add)}
            />
            {typed$.getValue().trim() && <Button onPress={add}>{text('BUTTONS.ADD')}</Button>}
          </div>
        )}
      </div>
    )
  }
})
