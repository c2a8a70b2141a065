import { ElementControlRows, fieldViewOf, Property } from '#client/controls'
import { component, ignoreCancel, type Observable, peek, text } from '#client/core'
import { Button, findDialog, iconOf } from '#client/ui'
import type { ListElement } from '#contract/lists'
import type { DetailsState } from './details-state'

interface CustomElementsProps {
  state: DetailsState
  elements$: Observable<readonly ListElement[]>
}

/** The fields of an entry, one below the other. Their names lead to their settings, for whoever may change them. */
export const EntryDetailsDialogCustomElements = component<CustomElementsProps>(
  'tavrikEntryDetailsDialogCustomElements',
  ({ state$, elements$ }, scope) => {
    const { list$, listEntry$, canUpdate$, canChangeFields$ } = peek(state$)
    const isReadOnly$ = scope.ComputedObservableValue(() => !canUpdate$.getValue())
    const settingsOf = findDialog(scope, 'ElementSettingsDialog')
    const create = findDialog(scope, 'CreateElementDialog')
    const open = (dialog: { open(): Promise<unknown> }) => void dialog.open().catch(ignoreCancel)

    return () => (
      <>
        {elements$
          .getValue()
          .filter(element => fieldViewOf(element).Row)
          .map(element => (
            <Property
              key={element.uuid}
              name={element.name}
              icon={iconOf(fieldViewOf(element).iconClassNames)}
              onNamePress={
                settingsOf && canChangeFields$.getValue()
                  ? () => open(settingsOf({ list: peek(list$), listElement: element }))
                  : undefined
              }
            >
              <ElementControlRows list$={list$} element={element} entry$={listEntry$} isReadOnly$={isReadOnly$} />
            </Property>
          ))}
        {create && canChangeFields$.getValue() && (
          <Button kind="quiet" icon="plus" onPress={() => open(create({ listId: peek(list$).id }))}>
            {text('ENTRY_DETAILS.ADD_FIELD')}
          </Button>
        )}
      </>
    )
  },
)
