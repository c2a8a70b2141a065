/*
 * Shows the settings of one field as a form, with commands at its side that take effect at once.
 * What is typed stays in local observables and is compared with the field as it was on opening and
 * as the store has it now; just the differences are sent. Saving and leaving both go through the
 * close handler, which decides whether the dialog closes, stays open or sends first. Commands
 * bypass that path: they run on their own, and the dialog closes afterwards if the field is gone.
 */
import './field-settings.css'
import { ElementSettings } from '#client/controls'
import { carryOut, nameInSentence, ObservableValue, peek, text } from '#client/core'
import { DynamicComponent, makeSending } from '#client/shell'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  Form,
  Icon,
  isConfirmed,
  makeForm,
  NameField,
  TextField,
} from '#client/ui'
import { ElementDependentViews } from '#client/viewModi/framework'
import type { List, ListElement } from '#contract/lists'
import { hasFormula } from '#shared/elements/elements'
import { changesOf } from './changed-settings'
import { confirmRemoving } from './confirm-archiving'
import { describeElementType } from './element-types'
import { type FieldCommandName, offerFieldCommands } from './field-commands'
import { FormulaGap } from './formula-gap'
import { ReferenceReach } from './reference-reach'
import { TypeIcon } from './type-picker'

/**
 * Callers pass plain values under these names, and the component receives them as observables,
 * list$ and listElement$.
 */
interface ElementSettingsInput {
  list: List
  listElement: ListElement
}

const commands: readonly FieldCommandName[] = [
  'setValues',
  'groupBoard',
  'setReminder',
  'duplicate',
  'convert',
  'archive',
]

/** The settings of one field, saved together, and beside them what can be done with it at once. */
export const ElementSettingsDialog = defineDialog<ElementSettingsInput, ListElement>(
  'ElementSettingsDialog',
  { size: 'large', isForm: true, submitOnEnter: ({ event }) => event.ctrlKey || event.metaKey },
  (props, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const users = scope.service('AuthenticationService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const list = peek(props.list$)
    const listId = list.id
    // The fixed starting point: changes are measured against it, even when a colleague changes the
    // field while the dialog is open.
    const before = peek(props.listElement$)
    const accessor = store.element({ listId, uuid: before.uuid })
    /** As others have it by now. Nothing once it is archived. */
    let current: ListElement | undefined = before
    scope.own(
      store.elements({ listId }).subscribe(({ elementsMap }) => {
        // Becomes undefined as soon as the map no longer holds the field, which readSavable takes
        // as the sign that it is archived.
        current = elementsMap[before.uuid]
      }),
    )

    // Stays as the field was on opening, as nothing here writes to it. The views at the side get
    // this one, while the settings in the form edit element$.
    const saved$ = ObservableValue(before)
    const element$ = ObservableValue(before)
    const name$ = ObservableValue(before.name)
    // A missing description is edited as an empty text.
    const description$ = ObservableValue(before.description ?? '')
    const form = makeForm(scope)
    const { send, renderFailure } = makeSending(scope)
    const askToSave = () => scope.service('TavrikConfirmService').confirmUnsavedChanges()
    // A function and not a value, so that permissions that change while the dialog is open count
    // at the next question.
    const isReadOnly = () => !hasPermissionsInResource({ listId, permissions: ['updateListElements'] })
    // Three states go in: the field as opened, as entered and as others have it by now. Name and
    // description are laid over element$, since they have observables of their own. Once the field
    // is archived, its state on opening stands in for the third.
    const readChanges = () =>
      changesOf(before, { ...peek(element$), name: peek(name$), description: peek(description$) }, current ?? before)

    // What would be lost by leaving. Without the permission, or once the field is archived, that
    // is nothing, so nobody is asked about changes then; an explicit save reads readChanges
    // instead.
    const readSavable = () => (isReadOnly() || !current ? {} : readChanges())
    const hasChanges = () => Object.keys(readSavable()).length > 0
    // Passed as a function, so that it is evaluated when somebody leaves the page and not now.
    scope.own(scope.service('TavrikGlobalEventService').confirmUnsavedChangesBeforeUnload(hasChanges))

    // The button that leads back is a submit, and saves.
    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      // Three outcomes are possible below: reject closes without a result, resolve closes with the
      // saved field, and a bare return leaves the dialog open with everything that was entered.
      const { clickOutside, stateChange, replacedDetailsDialogs } = $dialog.reasonsToClose
      // A colleague may have archived the field meanwhile: it keeps what was entered, for when it comes back.
      const readGiven = isSubmit && !isReadOnly() ? readChanges : readSavable
      // A formula that can't be read counts as none, which an empty one was before, too.
      const isTyped = isSubmit || (reasonToClose === clickOutside && before.formulaData)
      // Such a formula may yield no change at all. Without this flag a save would close the dialog
      // as if nothing had been typed, instead of getting as far as form.check().
      const isUnreadable = isTyped && !isReadOnly() && !peek(form.isValid$)
      // Saving without having changed anything ends here too, and sends nothing.
      if (!Object.keys(readGiven()).length && !isUnreadable) return reject()
      // Nobody means to lose their changes by looking elsewhere, nor by a command that leads to another screen.
      if (reasonToClose === clickOutside || reasonToClose === stateChange) return
      // A save is wanted by itself. If other details are to replace this dialog, people are asked,
      // and a no drops the changes; other reasons that get this far drop them without a question.
      const isWanted = isSubmit || (reasonToClose === replacedDetailsDialogs && (await isConfirmed(askToSave())))
      if (!isWanted) return reject()
      // After the question on purpose: an invalid form holds up those who want to save, not those
      // who discard.
      if (!form.check()) return
      // Read only now, because the question above may have been open for a while and the field may
      // have changed elsewhere.
      const changes = readGiven()
      // Going back from this question leaves the dialog open and the removed categories unsent.
      if (!(await confirmRemoving(scope, current ?? before, changes.elementData?.predefinedCategories))) return
      // New categories get their ids from the server, and it checks formulas: a refusal has to find them still open.
      const hasNewCategories = changes.elementData?.predefinedCategories?.some(({ id }) => id === undefined) ?? false
      // A changed name alone gives false. A category without an id, or a changed formula, gives
      // true.
      const needsServer = hasNewCategories || changes.formulaData !== undefined
      const sent = await send(accessor.update(changes as never), { needsServer })
      // Without a successful sending the dialog stays open, and the entered values with it.
      if (sent) resolve(sent.result ?? before)
    })

    // Runs a command from the side and closes the dialog if the field didn't survive it.
    // Duplicating leaves the field in place, so the settings stay open; archiving takes it out of
    // the loaded fields, so they close.
    async function give(command: () => Promise<unknown>): Promise<void> {
      await command()
      // Asked for, since a busy store may not have told yet that the field is archived.
      const elements = await store.elements({ listId }).load()
      if (!elements.some(({ uuid }) => uuid === before.uuid)) await $dialog.cancel()
    }

    const type = describeElementType(before)
    function renderSide() {
      // Read when a command asks for it and not when the side is rendered, so that converting
      // takes along a name typed a moment ago.
      const readTyped = () => ({ name: peek(name$), description: peek(description$) })
      const place = { scope, list, element: before, containerKey: $dialog.containerKey, readTyped }
      // A command that comes back with a reason is shown all the same, but disabled and with the
      // reason below it.
      const offered = offerFieldCommands(place, commands)
      // Guests are ruled out first, so their user settings aren't asked for.
      const isNoteShown = !users.isGuest() && !users.getUserSettings().listElementSettingsInfoDismissed
      return (
        <aside class="tavrik-field-side">
          <div class="tavrik-field-side__type">
            <TypeIcon type={type} />
            <h3 class="tavrik-field-type__name">{text(type.titleTranslateId)}</h3>
            <p class="ui-row__sub">{text(type.descriptionTranslateId)}</p>
          </div>
          {offered.map(({ name, icon, title, reason, run }) => (
            <div key={name}>
              <button
                type="button"
                class="ui-menu__item"
                disabled={Boolean(reason)}
                onClick={() => carryOut(give(run))}
              >
                <Icon name={icon} />
                {title}
              </button>
              {reason && <p class="tavrik-field-side__reason">{reason}</p>}
            </div>
          ))}
          <ElementDependentViews list$={props.list$} element$={saved$} />
          {isNoteShown && (
            <div class="tavrik-field-side__note">
              <p>{text('ELEMENT_SETTINGS.NOTE', { entryName: nameInSentence(list) })}</p>
              <Button
                size="s"
                onPress={() => void users.updateUserSettings({ listElementSettingsInfoDismissed: true })}
              >
                {text('ELEMENT_SETTINGS.NOTE_UNDERSTOOD')}
              </Button>
            </div>
          )}
        </aside>
      )
    }

    return () => {
      // Asked in each render. Without the permission the fields are disabled and the button says
      // OK; pressing it finds no savable changes, so the close handler just closes.
      const cannotChange = isReadOnly()
      return (
        <>
          <DialogHeader
            title={text('ELEMENT_SETTINGS.PROPERTIES')}
            submit={text(cannotChange ? 'BUTTONS.OK' : 'BUTTONS.SAVE')}
          />
          <DialogContent class="tavrik-field-dialog">
            <Form of={form} onSubmit={() => $dialog.submit()}>
              {renderFailure()}
              <NameField value$={name$} isDisabled={cannotChange} />
              <TextField
                label={text('ELEMENT_SETTINGS.DESCRIPTION')}
                placeholder={text('ELEMENT_SETTINGS.DESCRIPTION_PLACEHOLDER')}
                value$={description$}
                isDisabled={cannotChange}
              />
              <FormulaGap element={before} canChange={!cannotChange} />
              {!cannotChange && <ReferenceReach element={before} />}
              {hasFormula(before) ? (
                <DynamicComponent
                  component="tavrik-formula-element-settings"
                  attributes={{
                    list$: props.list$,
                    element$,
                    isReadOnly: cannotChange,
                    isAggregation: type.isAggregationFormula,
                  }}
                />
              ) : (
                <ElementSettings
                  list$={props.list$}
                  element$={element$}
                  occasion="changing"
                  isReadOnly={cannotChange}
                />
              )}
            </Form>
            {renderSide()}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ElementSettingsDialog: typeof ElementSettingsDialog
  }
}
