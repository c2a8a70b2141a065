/*
 * Draws the settings of a field that refers to entries of another list. The choice is stored only
 * as childListUUID in the element's elementData; the list itself is looked up in the live cache,
 * so what changeSettings writes comes back through element$ and redraws the name. The list can be
 * picked until the field exists, while the two checkboxes below it write to the same elementData
 * and stay open to change later.
 */
import { component, peek, text } from '#client/core'
import { Field } from '#client/ui'
import { nameWithFolder } from '#shared/places/names'
import type { FieldSettingsProps } from '../field-view'
import { Choice } from '../settings/choice'
import { changeSettings, SettingCheckbox, SettingOptions } from '../settings/working-copy'

/** Which list a field refers to is settled when it is made: its values are entries of that list. */
export const ReferencesElementSettings = component<FieldSettingsProps>(
  'tavrikReferencesElementSettings',
  (props, scope) => {
    const { element$ } = props
    const dialogs = scope.service('TavrikUiDialogService')
    const cache = scope.service('WorkspacesAndListsLiveCache')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    // Undefined in two cases: no list is chosen yet, or the cache holds no list with that UUID.
    // Both show as no selection.
    const referenced$ = scope.ComputedObservableValue(() => {
      const { childListUUID } = element$.getValue().elementData ?? {}
      const lists = Object.values(cache.allListsById$.getValue())
      return childListUUID ? lists.find(list => list?.uuid === childListUUID) : undefined
    })
    // Runs when the choice is opened, not while drawing, so peek is enough to mark the current
    // list.
    const pick = () =>
      dialogs.createDialog(
        'SelectListDialog',
        { selectedList: peek(referenced$), dialogTitle: text('ELEMENT_SETTINGS.REFERENCED_LIST') },
        { mode: 'dropdown' },
      )
    /** A field there refers back, where this person may add one. */
    const findOther = () => {
      const [own, other] = [props.list$.getValue(), referenced$.getValue()]
      // A list that refers to itself gets no hint, and neither does a field whose list is not
      // known yet.
      const isOther = own && other && own.id !== other.id
      return isOther && hasPermissionsInResource({ listId: other.id, permissions: ['createListElements'] })
        ? { list: own.name, target: other.name }
        : undefined
    }
    return () => {
      // Every occasion but 'changing' counts as new. Only then is a missing list an error and the
      // choice enabled.
      const isNew = props.occasion$.getValue() !== 'changing'
      const isReadOnly = props.isReadOnly$.getValue()
      const list = referenced$.getValue()
      // False for an existing field, so the paragraph is left out and no permission is asked for.
      const names = isNew && findOther()
      return (
        <>
          <Field
            label={text('ELEMENT_SETTINGS.REFERENCED_LIST')}
            hint={text('ELEMENT_SETTINGS.REFERENCED_LIST_STAYS')}
            error={list || !isNew ? undefined : text('ELEMENT_SETTINGS.REFERENCED_LIST_MISSING')}
          >
            <Choice
              opens={pick}
              isDisabled={!isNew || isReadOnly}
              onResult={chosen => chosen && changeSettings(element$, 'elementData', { childListUUID: chosen.uuid })}
            >
              {list ? nameWithFolder(list, cache.allWorkspaces$.getValue()) : text('NO_SELECTION')}
            </Choice>
          </Field>
          {names && <p class="ui-secondary">{text('ELEMENT_SETTINGS.REFERS_BACK', names)}</p>}
          <SettingOptions>
            <SettingCheckbox element$={element$} part="elementData" name="allowCreation" isReadOnly={isReadOnly}>
              {text('ELEMENT_SETTINGS.REFERENCES_CREATION')}
            </SettingCheckbox>
            <SettingCheckbox element$={element$} part="elementData" name="allowSearch" isReadOnly={isReadOnly}>
              {text('ELEMENT_SETTINGS.REFERENCES_SEARCH')}
            </SettingCheckbox>
          </SettingOptions>
        </>
      )
    }
  },
)
