/*
 * Draws a row for each given field that `hasRow` lets through, then the children and, for those
 * who may change fields, a button to add one. Rights, list and entry come from the details state,
 * whose observables are read while drawing, so a change of rights or values draws the rows anew. A
 * drop is sent to the store as a sort action, while settings and creation open dialogs, whose
 * controls are left out where the dialog is not found.
 */
import './custom-elements.css'
import type { ComponentChildren } from 'preact'
import { ElementControlRows, fieldViewOf, followPermission, Property } from '#client/controls'
import { component, ignoreCancel, type Observable, peek, tavrikIsOnMobile, text } from '#client/core'
import { Button, DragHandle, findDialog, iconOf, Notice, Sortable } from '#client/ui'
import type { ListElement } from '#contract/lists'
import type { DetailsState } from './details-state'
import { findAnchorId } from './move-field'

interface CustomElementsProps {
  state: DetailsState
  elements$: Observable<readonly ListElement[]>
  /** Further facts, behind the fields. */
  children?: ComponentChildren
}

/**
 * The fields of an entry, one below the other. Whoever may change them drags them into another order, for everybody, and
 * their names lead to their settings.
 */
export const EntryDetailsDialogCustomElements = component<CustomElementsProps>(
  'tavrikEntryDetailsDialogCustomElements',
  ({ state$, elements$, children$ }, scope) => {
    // Taken from the state once: the observables in it go on changing, but another state object
    // passed later would not be followed.
    const { list$, listEntry$, listElements$, canUpdate$, canChangeFields$, hasRow } = peek(state$)
    const store = scope.service('TavrikStore')
    const isReadOnly$ = scope.ComputedObservableValue(() => !canUpdate$.getValue())
    const canReorder$ = followPermission(scope, peek(list$), 'reorderListElements')
    const settingsOf = findDialog(scope, 'ElementSettingsDialog')
    const create = findDialog(scope, 'CreateElementDialog')
    // A dialog's promise can reject when it is cancelled, which would surface as an unhandled
    // rejection without the catch.
    const open = (dialog: { open(): Promise<unknown> }) => void dialog.open().catch(ignoreCancel)
    // On phones the margin has no room: the order is changed in the settings of the list.
    const canDrag = () => canReorder$.getValue() && !tavrikIsOnMobile

    // A setting that was never stored counts as not dismissed, so the hint shows until the user
    // presses the button. Guests don't get it.
    const { isGuest, getUserSettings, updateUserSettings } = scope.service('AuthenticationService')
    const isHintShown = () => !isGuest() && !getUserSettings().addElementExampleInDetailsViewDismissed
    const dismissHint = () => void updateUserSettings({ addElementExampleInDetailsViewDismissed: true })

    // The name can be pressed only if the settings dialog exists and the user may change fields;
    // otherwise `onNamePress` is undefined. An empty description likewise becomes undefined.
    const drawField = (element: ListElement) => (
      <div class="tavrik-entry-field">
        {canDrag() && <DragHandle name={element.name} />}
        <Property
          name={element.name}
          icon={iconOf(fieldViewOf(element).iconClassNames)}
          hint={element.description || undefined}
          onNamePress={
            settingsOf && canChangeFields$.getValue()
              ? () => open(settingsOf({ list: peek(list$), listElement: element }))
              : undefined
          }
        >
          <ElementControlRows list$={list$} element={element} entry$={listEntry$} isReadOnly$={isReadOnly$} />
        </Property>
      </div>
    )
    // The rows may be fewer than the fields of the list, as `hasRow` drops some for readers. The
    // anchor for a drop is therefore sought in `listElements$`, which holds the undrawn ones as
    // well.
    return () => (
      <>
        <Sortable
          items={elements$.getValue().filter(hasRow)}
          axis="y"
          isDisabled={!canDrag()}
          onDrop={dropped =>
            store.dispatch(
              store.elements({ listId: peek(list$).id }).sort({
                toSortId: dropped.item.id,
                beforeAnchorId: findAnchorId(peek(listElements$), dropped),
              }),
            )
          }
        >
          {drawField}
        </Sortable>
        {children$.getValue()}
        {create && canChangeFields$.getValue() && (
          <>
            <Button kind="quiet" icon="plus" onPress={() => open(create({ listId: peek(list$).id }))}>
              {text('ENTRY_DETAILS.ADD_FIELD')}
            </Button>
            {isHintShown() && (
              <div class="tavrik-entry-details__hint">
                <Notice
                  action={
                    <Button size="s" onPress={dismissHint}>
                      {text('ENTRY_DETAILS.GOT_IT')}
                    </Button>
                  }
                >
                  {text('ENTRY_DETAILS.FIELDS_HINT')}
                </Notice>
              </div>
            )}
          </>
        )}
      </>
    )
  },
)
