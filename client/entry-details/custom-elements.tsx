import { ElementControlRows, fieldViewOf, Property } from '#client/controls'
import { component, type Observable, peek, text } from '#client/core'
import { Button, iconOf, pathOfDialog } from '#client/ui'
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
    const dialogs = scope.service('TavrikUiDialogService')
    const isReadOnly$ = scope.ComputedObservableValue(() => !canUpdate$.getValue())
    const open = (name: string, input: object) => () => void dialogs.show(name as never, input as never)
    const canOpen = (name: string) => canChangeFields$.getValue() && pathOfDialog(name) !== undefined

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
                canOpen('ElementSettingsDialog')
                  ? open('ElementSettingsDialog', { list: peek(list$), listElement: element })
                  : undefined
              }
            >
              <ElementControlRows list$={list$} element={element} entry$={listEntry$} isReadOnly$={isReadOnly$} />
            </Property>
          ))}
        {canOpen('CreateElementDialog') && (
          <Button kind="quiet" icon="plus" onPress={open('CreateElementDialog', { listId: peek(list$).id })}>
            {text('ENTRY_DETAILS.ADD_FIELD')}
          </Button>
        )}
      </>
    )
  },
)
