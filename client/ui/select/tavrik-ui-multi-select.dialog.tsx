import { ObservableValue, text } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { defineDialog } from '../dialog/dialog'
import { DialogHeader } from '../dialog/page-parts'
import { OptionList } from './option-list'
import { type Choices, create, readerOf, titleOf } from './options'
import { withWholeInput } from './whole-input'

export type MultiSelectInput<T> = Choices<T> & {
  initialOptions?: readonly T[]
  allowEmptySelection?: boolean
  /** Marks options that count as selected because of others, such as the lists of a selected workspace. */
  isOptionSelectedImplicitly?: (given: { option: T; selectedOptions: readonly T[] }) => boolean
  /** In pixels, for options that lie in each other. A search shows them side by side. */
  getInsetForOption?: (option: T) => number
}

// biome-ignore lint/suspicious/noExplicitAny: the caller knows what it chooses from, see `multiSelectDialog`
type Any = any

/** Any number out of several. The result is in the order in which they were chosen. */
export const TavrikUiMultiSelectDialog = withWholeInput(
  defineDialog<{ given: MultiSelectInput<Any> }, Any[]>(
    'TavrikUiMultiSelectDialog',
    { size: 'small', isForm: true, submitOnEnter: ({ event }) => event.ctrlKey || event.metaKey },
    ({ given$ }, _, $dialog) => {
      const given = given$.getValue()
      const { allowEmptySelection = false, isOptionSelectedImplicitly, getInsetForOption } = given
      const { isSame } = readerOf(given)
      const options$ = ObservableValue<readonly Any[]>(given.options)
      const selected$ = ObservableValue<readonly Any[]>(given.initialOptions ?? [])
      const isSelected = (option: Any) => selected$.getValue().some(other => isSame(option, other))

      $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
        const selected = selected$.getValue()
        const isWanted = isSubmit || reasonToClose === reasonsToCloseDialog.clickOutside
        if (isWanted && (selected.length || allowEmptySelection)) resolve([...selected])
        else reject()
      })
      const toggle = (option: Any) => {
        const selected = selected$.getValue()
        if (!isSelected(option)) selected$.setValue([...selected, option])
        else if (selected.length > 1 || allowEmptySelection)
          selected$.setValue(selected.filter(other => !isSame(option, other)))
      }

      return () => (
        <>
          <DialogHeader title={titleOf(given)} submit={text('UI.SELECT.CHOOSE')} />
          <OptionList
            choices={given}
            options={options$.getValue()}
            label={titleOf(given)}
            isMultiple
            hasSearch
            emptyText={text('NO_OPTIONS_TO_SELECT')}
            isSelected={isSelected}
            isImplied={option =>
              Boolean(isOptionSelectedImplicitly?.({ option, selectedOptions: selected$.getValue() }))
            }
            styleOf={(option, isSearching) =>
              getInsetForOption && !isSearching
                ? { paddingInlineStart: `min(${getInsetForOption(option) + 12}px, 100% - 150px)` }
                : null
            }
            onPress={toggle}
            onFinish={() => void $dialog.submit()}
            onCreate={async () => {
              const option = await create(given)
              if (option === undefined) return
              options$.setValue([...options$.getValue(), option])
              toggle(option)
            }}
          />
        </>
      )
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikUiMultiSelectDialog: typeof TavrikUiMultiSelectDialog
  }
}
