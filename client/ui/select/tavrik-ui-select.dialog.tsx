import type { CSSProperties } from 'preact'
import { device, ObservableValue, text } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { defineDialog } from '../dialog/dialog'
import { DialogHeader } from '../dialog/page-parts'
import { OptionList } from './option-list'
import { type Choices, create, readerOf, titleOf } from './options'
import { withWholeInput } from './whole-input'

export type SelectInput<T> = Choices<T> & {
  initialOption?: T | null
  /** Choosing none is an answer too, and the result is null. */
  nullable?: boolean
  nullOptionTitle?: string
  showSearch?: boolean
  noOptionsMessage?: string
  /** The first click answers. So it is beside a control and in a panel, unless the caller wants it otherwise. */
  submitOnSelect?: boolean
  showCreateOptionIcon?: boolean
  getStyleForOption?: (option: T) => CSSProperties | null
}

// biome-ignore lint/suspicious/noExplicitAny: the caller knows what it chooses from, see `selectDialog`
type Any = any

/** One out of several. */
export const TavrikUiSelectDialog = withWholeInput(
  defineDialog<{ given: SelectInput<Any> }, Any>(
    'TavrikUiSelectDialog',
    { size: 'small' },
    ({ given$ }, _, $dialog) => {
      const given = given$.getValue()
      const { isSame } = readerOf(given)
      const isBeside = $dialog.mode === 'dropdown'
      const { nullable = false, submitOnSelect = isBeside || $dialog.mode === 'overlay' } = given
      const selected$ = ObservableValue<Any>(given.initialOption ?? null)

      $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
        const selected = selected$.getValue()
        if (isSubmit && (selected !== null || nullable)) resolve(selected)
        // The way back is always open. Any other submit waits for a choice.
        else if (!isSubmit || reasonToClose === reasonsToCloseDialog.backButtonClicked) reject()
      })
      const choose = (option: Any, isFinal: boolean) => {
        selected$.setValue(option)
        if (isFinal) void $dialog.submit()
      }

      return () => (
        <>
          {(!isBeside || device.isPhone) && (
            <DialogHeader title={titleOf(given)} submit={submitOnSelect ? undefined : text('UI.SELECT.CHOOSE')} />
          )}
          <OptionList
            choices={given}
            options={given.options}
            label={titleOf(given)}
            hasSearch={given.showSearch ?? true}
            emptyText={given.noOptionsMessage ?? text('NO_OPTIONS_TO_SELECT')}
            none={nullable ? (given.nullOptionTitle ?? text('NO_SELECTION')) : undefined}
            hasCreateIcon={given.showCreateOptionIcon}
            isSelected={option => isSame(option, selected$.getValue())}
            styleOf={given.getStyleForOption}
            onPress={(option, isByEnter) => choose(option, submitOnSelect || isByEnter)}
            onCreate={async () => {
              const option = await create(given)
              if (option !== undefined) choose(option, true)
            }}
          />
        </>
      )
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikUiSelectDialog: typeof TavrikUiSelectDialog
  }
}
