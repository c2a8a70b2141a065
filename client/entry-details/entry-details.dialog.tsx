import { Property } from '#client/controls'
import { peek, text } from '#client/core'
import { setupEntryDetailsDialogShortcuts } from '#client/lists'
import { Button, defineDialog, withWholeInput } from '#client/ui'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { createChecklist } from './checklists/changes'
import { EntryDetailsDialogChecklists } from './checklists/entry-details-dialog-checklists'
import { EntryDetailsDialogCustomElements } from './custom-elements'
import { DetailsFrame } from './details-frame'
import type { EntryDetailsInput } from './details-input'
import { detailsOptions } from './details-options'
import { makeDetailsState } from './details-state'
import { RepetitionValue } from './recurrence/repetition-value'
import { RemindersValue } from './reminders/reminders-value'
import { makeUpload } from './upload'

/** One entry of a list that holds no tasks: its title and its fields, live. */
export const EntryDetailsDialog = withWholeInput(
  defineDialog<{ given: EntryDetailsInput }, null>(
    'EntryDetailsDialog',
    detailsOptions,
    ({ given$ }, scope, $dialog) => {
      const state = makeDetailsState(scope, peek(given$), $dialog)
      const { list$, listEntry$, listElements$, canUpdate$, isReadOnly$ } = state
      setupEntryDetailsDialogShortcuts(scope, {
        $dialog,
        list$,
        listEntry$,
        uploadFilesForEntry: makeUpload(scope, state),
      })
      const elements$ = scope.ComputedObservableValue(() =>
        listElements$.getValue().filter(({ isPrimary }) => !isPrimary),
      )
      const dates$ = scope.ComputedObservableValue(() =>
        listElements$.getValue().filter(({ elementcategory }) => elementcategory === elementcategoriesByName.Date.id),
      )
      /** Of several the user chooses the one that repeats. */
      const dateElement$ = scope.ComputedObservableValue(() => {
        const [first, ...others] = dates$.getValue()
        return others.length ? undefined : first
      })
      const isGuest = scope.service('AuthenticationService').isGuest()

      return () => (
        <DetailsFrame state={state}>
          {() => (
            <>
              <EntryDetailsDialogCustomElements state={state} elements$={elements$}>
                {dates$.getValue().length > 0 && (
                  <Property name={text('RECURRENCE.REPEAT')} icon="repeat">
                    <RepetitionValue state={state} dateElement={dateElement$.getValue()} />
                  </Property>
                )}
                {!isGuest && (
                  <Property name={text('REMINDERS.REMINDER')} icon="bell">
                    <div class="ui-property__value ui-property__value--rows">
                      <RemindersValue state={state} dateElement={dateElement$.getValue()} />
                    </div>
                  </Property>
                )}
              </EntryDetailsDialogCustomElements>
              <EntryDetailsDialogChecklists list$={list$} listEntry$={listEntry$} isReadOnly$={isReadOnly$} />
              {canUpdate$.getValue() && (
                <Button kind="quiet" icon="list-check" onPress={() => void createChecklist(scope, peek(listEntry$))}>
                  {text('ENTRY_DETAILS.NEW_CHECKLIST')}
                </Button>
              )}
            </>
          )}
        </DetailsFrame>
      )
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    EntryDetailsDialog: typeof EntryDetailsDialog
  }
}
