import { Choice } from '#client/controls'
import { component, keepTrying, nameInSentence, ObservableValue, peek, text } from '#client/core'
import {
  CheckboxRow,
  Field,
  FormErrorMessage,
  isConfirmed,
  ListRow,
  ListSection,
  multiSelectDialog,
  Select,
} from '#client/ui'
import type { ListFilter } from '#contract/filters'
import type { List, ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { findRole } from '#shared/people/roles'
import { viewTypes } from '#shared/views/view-types'
import { changeControl, changeField } from '../../settings/change'
import { CommonSettings } from '../../settings/common-settings'
import { makePublicRole } from '../../settings/public-role'
import type { ControlSettingsProps } from '../control-view'
import { guestNotices } from './guest-notices'

/** Which list the question is about, what can be picked there, and by which form new entries are made. */
export const ReferencesControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewReferencesInputControlSettings',
  ({ control$, list$ }, scope) => {
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const publicRole = makePublicRole(scope)
    const target$ = scope.DistinctObservableValue((): List | undefined => {
      const { childList, childListUUID } = control$.getValue().element?.elementData ?? {}
      return Object.values(allListsById$.getValue()).find(
        list => list && (list.uuid === childListUUID || (!childListUUID && list.id === childList?.id)),
      )
    })
    const filters$ = ObservableValue<readonly ListFilter[]>([])
    const forms$ = ObservableValue<readonly ListView[]>([])
    const elements$ = ObservableValue<readonly ListElement[]>([])
    scope.follow(target$, (target, life) => {
      if (!target) return
      const listId = target.id
      const load = <T,>(ask: () => Promise<T>, take: (value: T) => void) => keepTrying(life, () => ask().then(take))()
      load(store.listFilters({ listId }).load as () => Promise<readonly ListFilter[]>, filters =>
        filters$.setValue(Object.values(filters)),
      )
      load(store.listViews({ listId }).load, views =>
        forms$.setValue(Object.values(views).filter(({ type }) => type === viewTypes.FORM)),
      )
      load(store.elements({ listId }).load, elements =>
        elements$.setValue(elements.filter(({ elementcategory }) => !elementcategoriesById[elementcategory].isStatic)),
      )
    })
    const isCreating = () => {
      const { formViewUUID, allowCreation } = control$.getValue()
      return Boolean(formViewUUID || allowCreation)
    }
    const error$ = scope.ComputedObservableValue(() => {
      if (!target$.getValue()) return text('FORM.SETTINGS.LIST_MISSING')
      return control$.getValue().allowSearch || isCreating() ? undefined : text('FORM.SETTINGS.PICK_OR_CREATE')
    })
    const pickList = () =>
      dialogs.createDialog('SelectListDialog', { dialogTitle: text('FORM.SETTINGS.LIST') }, { mode: 'dropdown' })
    function setSearch(allowSearch: boolean): void {
      changeField(control$, { allowSearch })
      changeControl(control$, { allowSearch })
    }
    /** For others a form that only its maker sees does not exist. */
    async function setSubForm(formViewUUID: string | null): Promise<void> {
      const { formViewUUID: previous = null } = peek(control$)
      changeControl(control$, { formViewUUID })
      const chosen = peek(forms$).find(({ uuid }) => uuid === formViewUUID)
      if (!chosen || chosen.isPublic) return
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('FORM_SETTINGS.SHARE_QUESTION'),
        text: text('FORM.SETTINGS.SHARE_SUB_FORM'),
        okButtonText: text('BUTTONS.SHARE'),
      })
      const { listId, uuid } = chosen
      const share = () => store.dispatch(store.listView({ listId, uuid }).update({ isPublic: true }))
      // The store says why it was refused.
      const isShared = (await isConfirmed(question)) && (await share().then(Boolean, () => false))
      if (!isShared) return changeControl(control$, { formViewUUID: previous })
      forms$.setValue(peek(forms$).map(form => (form === chosen ? { ...form, isPublic: true } : form)))
    }
    function setCreation(isOn: boolean): void {
      changeControl(control$, { allowCreation: isOn, formViewUUID: null })
      const form = peek(forms$).find(({ isPublic }) => isPublic) ?? peek(forms$)[0]
      if (isOn && form) void setSubForm(form.uuid)
    }
    const shown = () => {
      const { hiddenListElementUuids = [] } = control$.getValue()
      return elements$.getValue().filter(({ uuid }) => !hiddenListElementUuids.includes(uuid))
    }
    const pickShown = () =>
      multiSelectDialog<ListElement>(
        dialogs,
        {
          title: text('FORM.SETTINGS.SHOWN_FIELDS'),
          options: peek(elements$),
          initialOptions: shown(),
          key: 'uuid',
          displayKey: 'name',
        },
        { mode: 'dropdown' },
      )

    return () => {
      const target = target$.getValue()
      const control = control$.getValue()
      const entryNamePlural = target ? nameInSentence(target, 2) : ''
      const role = findRole(target?.publicAccess?.roleId)
      const isReadable = target?.isPublic && role?.permissions.includes('getListEntries')
      const hidesSome = isReadable && shown().length < elements$.getValue().length
      return (
        <>
          <CommonSettings control$={control$} settings={['title', 'description', 'placeholder', 'required']} />
          <Field label={text('FORM.SETTINGS.LIST')}>
            <Choice
              opens={pickList}
              isDisabled={target !== undefined && (control.element?.id ?? 0) > 0}
              onResult={chosen =>
                chosen &&
                changeField(control$, { childListUUID: chosen.uuid, childList: { id: chosen.id, uuid: chosen.uuid } })
              }
            >
              {target?.name ?? text('NO_SELECTION')}
            </Choice>
          </Field>
          {target && (
            <>
              <ListSection>
                <ListRow
                  icon="world"
                  title={text('PUBLIC_ACCESS')}
                  right={target.isPublic && role ? text(role.translateId) : text('FORM.SETTINGS.NOT_PUBLIC')}
                  opens="dropdown"
                  onPress={event => publicRole.choose(target, event.currentTarget as Element)}
                />
                <CheckboxRow
                  title={text('FORM.SETTINGS.ALLOW_PICKING', { entries: entryNamePlural })}
                  value={control.allowSearch === true}
                  onChange={setSearch}
                />
                <CheckboxRow
                  title={text('FORM.SETTINGS.ALLOW_MAKING', { entries: entryNamePlural })}
                  value={isCreating()}
                  onChange={setCreation}
                />
                <CheckboxRow
                  title={text('FORM.SETTINGS.MULTIPLE')}
                  value={control.multiple === true}
                  onChange={multiple => changeControl(control$, { multiple })}
                />
              </ListSection>
              {guestNotices(list$.getValue(), target, control)}
              {(control.allowSearch || isCreating()) && filters$.getValue().length > 0 && (
                <Field label={text('FORM.SETTINGS.FILTER')}>
                  <Select
                    value={control.filterUUID ?? null}
                    options={[
                      { value: null, title: text('NO_SELECTION') },
                      ...filters$.getValue().map(({ uuid, name }) => ({ value: uuid, title: name })),
                    ]}
                    onChange={filterUUID => changeControl(control$, { filterUUID })}
                  />
                </Field>
              )}
              {control.allowSearch && (
                <Field
                  label={text('FORM.SETTINGS.SHOWN_FIELDS')}
                  hint={hidesSome ? text('FORM.SETTINGS.SHOWN_FIELDS_HINT') : undefined}
                >
                  <Choice
                    opens={pickShown}
                    onResult={picked =>
                      changeControl(control$, {
                        hiddenListElementUuids: peek(elements$)
                          .filter(element => !element.isPrimary && picked.every(({ uuid }) => uuid !== element.uuid))
                          .map(({ uuid }) => uuid),
                      })
                    }
                  >
                    {`${shown().length}/${elements$.getValue().length}`}
                  </Choice>
                </Field>
              )}
              {isCreating() && (
                <Field label={text('FORM.SETTINGS.SUB_FORM')} hint={text('FORM.SETTINGS.SUB_FORM_HINT')}>
                  <Select
                    value={control.formViewUUID ?? null}
                    options={[
                      { value: null, title: text('NO_SELECTION') },
                      ...forms$.getValue().map(({ uuid, name }) => ({ value: uuid, title: name })),
                    ]}
                    onChange={uuid => void setSubForm(uuid)}
                  />
                </Field>
              )}
            </>
          )}
          <FormErrorMessage message$={error$} />
        </>
      )
    }
  },
)
