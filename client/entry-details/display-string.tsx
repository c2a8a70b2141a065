import './display-string.css'
import { offerReplacedText, readValue, valuesFor } from '#client/controls'
import {
  carryOut,
  component,
  directive,
  EventKeyCodes,
  getEntryDisplayString,
  isSomeKindOfInput,
  type Observable,
  peek,
  text,
} from '#client/core'
import { RichText } from '#client/rich-text'
import { beginsByKey, classes, inlineEdit, inlineEditOf, KeyboardButton, offerTypingBehind } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'

interface DisplayStringProps {
  list$: Observable<List>
  entry$: Observable<ListEntry>
  elements$: Observable<readonly ListElement[]>
  readOnly$?: Observable<boolean>
  /** Its editor opens by itself, once. */
  beginsEditing?: boolean | undefined
  /** Shrinks as the text grows. */
  dynamicFontSize?: boolean
}

/** From this many characters on. */
const sizes = [
  [301, 14, 18],
  [201, 16, 22],
  [81, 20, 26],
  [41, 26, 36],
  [0, 35, 47],
] as const

/** The title of an entry: the text of its primary field, changed right there. */
export const EntryDetailsDialogDisplayString = component<DisplayStringProps>(
  'tavrikEntryDetailsDialogDisplayString',
  ({ list$, entry$, elements$, readOnly$, beginsEditing$, dynamicFontSize$ }, scope) => {
    const store = scope.service('TavrikStore')
    const primary$ = scope.ComputedObservableValue(() => elements$.getValue().find(({ isPrimary }) => isPrimary))
    const read = <Key extends 'text' | 'textType'>(key: Key) => {
      const primary = primary$.getValue()
      return primary && readValue(entry$.getValue(), primary, key)
    }
    const isPlain = () => !read('textType') || read('textType') === 'plain'
    const isReadOnly = () => {
      const primary = primary$.getValue()
      return readOnly$.getValue() === true || !primary || isEntryValueReadOnlyForElement(primary)
    }

    async function save(typed: string): Promise<void> {
      const primary = peek(primary$)
      // Also where the right to change it was taken away meanwhile: the store keeps the text and says so.
      if (!primary || typed.trim() === (read('text') ?? '')) return
      const { listId, uuid } = peek(entry$)
      // "#category" in a title sets that category.
      const values = scope.service('CollectionService').getListEntryUpdateOrCreateParams({
        text: typed,
        list: peek(list$),
        listElements: peek(elements$),
        listEntry: peek(entry$),
      })
      await store.dispatch(
        store.entry({ listId, uuid }).update({ ...values, ...valuesFor(primary, { textType: 'plain' }) }),
      )
    }
    async function editInLargeEditor(): Promise<void> {
      const primary = peek(primary$)
      const input = { title: primary?.name, text: read('text') ?? '', textType: read('textType') }
      const dialogs = scope.service('TavrikUiDialogService')
      const result = await dialogs.show('RichTextEditorDialog', input as never)
      if (!result || !primary) return
      const { listId, uuid } = peek(entry$)
      await store.dispatch(store.entry({ listId, uuid }).update(valuesFor(primary, result)))
    }
    /** Once the fields are known, and the right to change them. Whoever types elsewhere by then goes on there. */
    function beginEditing(element: HTMLElement): (() => void) | undefined {
      if (!peek(beginsEditing$)) return undefined
      const life = scope.child('begins editing')
      const canEdit$ = life.ComputedObservableValue(() => !isReadOnly())
      const begin = () => {
        life.end()
        if (!document.activeElement || !isSomeKindOfInput(document.activeElement)) inlineEditOf(element)?.start()
      }
      life.own(canEdit$.stream(canEdit => canEdit && life.after(0, begin)))
      return () => life.end()
    }
    let title: HTMLElement | undefined
    const edits = directive(
      element => {
        title = element
        return undefined
      },
      inlineEdit(scope, {
        multiline: true,
        submitOnEnter: ({ shiftKey }) => !shiftKey,
        valueIsPlaceholder: () => !read('text')?.trim(),
        onEditStart() {
          if (isReadOnly()) return false
          if (isPlain()) return { value: read('text') ?? '' }
          carryOut(editInLargeEditor())
          return false
        },
        onEditEnd({ newValue, oldValue, keyCode }) {
          // No field follows, and whoever types on looks at none.
          if (keyCode === EventKeyCodes.Enter) offerTypingBehind(document.activeElement)
          if (newValue === oldValue) return undefined
          const element = peek(primary$)
          const texts = { before: oldValue, present: read('text') ?? '', typed: newValue }
          if (element) offerReplacedText(scope, { entry: peek(entry$), element }, texts)
          return save(newValue)
        },
      }),
      beginEditing,
    )
    const start = () => inlineEditOf(title)?.start()
    const style = () => {
      if (!dynamicFontSize$.getValue()) return undefined
      const length = (read('text') ?? '').length
      const [, size, lineHeight] = sizes.find(([from]) => length >= from) ?? sizes[4]
      return { fontSize: `${size}px`, lineHeight: `${lineHeight}px`, whiteSpace: isPlain() ? 'pre-wrap' : undefined }
    }
    const renderTitle = (isEmpty: boolean) => {
      if (isEmpty) return getEntryDisplayString(entry$.getValue(), list$.getValue())
      return isPlain() ? read('text') : <RichText text={read('text') ?? ''} textType={read('textType')} />
    }
    return () => {
      const isEmpty = !read('text')?.trim()
      return (
        <div class="tavrik-entry-heading__text">
          {!isReadOnly() && (
            <KeyboardButton label={text('DETAILS_VIEW.EDIT_TITLE')} onPress={start} onKeyDown={beginsByKey(start)} />
          )}
          <h1>
            <span
              ref={edits}
              tabIndex={-1}
              dir="auto"
              class={classes('tavrik-entry-title', isEmpty && 'tavrik-display-string--default ui-muted')}
              style={style()}
            >
              {renderTitle(isEmpty)}
            </span>
          </h1>
        </div>
      )
    }
  },
)
