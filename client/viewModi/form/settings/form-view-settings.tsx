/** What concerns a form as a whole. It is saved with the view, but for what changes the list. */
import '../form-view.css'
import { Choice } from '#client/controls'
import { carryOut, component, joinNames, type Observable, ObservableValue, peek, text } from '#client/core'
import type { ViewSettingsProps } from '#client/lists'
import { CheckboxRow, Field, isConfirmed, ListSection, multiSelectDialog, Notice, Select } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'
import type { CaptchaKey } from '#shared/formats/captcha'
import type { FormSettings } from '#shared/forms/pages'
import { findRole } from '#shared/people/roles'
import { InLine } from './in-line'
import { MailSettings } from './mail-settings'

const captchas: readonly CaptchaKey[] = ['tavrik', 'recaptcha', 'none']

export const FormViewSettings = component<ViewSettingsProps>('tavrikFormViewSettings', (props, scope) => {
  const view = peek(props.view$)
  const settings$ = view.settings$ as Observable<FormSettings>
  const listId = peek(props.list$).id
  const store = scope.service('TavrikStore')
  const dialogs = scope.service('TavrikUiDialogService')
  const { captchaSiteKey } = scope.service('globals')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
  const list = () => allListsById$.getValue()[listId] ?? props.list$.getValue()
  const listElements$ = ObservableValue<readonly ListElement[]>([])
  scope.own(store.elements({ listId }).subscribe(({ elements }) => listElements$.setValue(elements)))
  carryOut(
    store
      .elements({ listId })
      .load()
      .then(loaded => listElements$.setValue(loaded)),
  )
  const set = (changes: Partial<FormSettings>) => view.extendSettings(changes as never)

  const fields = () =>
    listElements$.getValue().filter(({ elementcategory }) => !elementcategoriesById[elementcategory].isStatic)
  const compared = () => {
    const ids = settings$.getValue().elementIdsForDuplicateCheck
    return ids ? fields().filter(({ id }) => ids.includes(id)) : []
  }
  const pickCompared = () =>
    multiSelectDialog<ListElement>(
      dialogs,
      {
        title: text('FORM_SETTINGS.COMPARED'),
        options: fields(),
        initialOptions: compared(),
        key: 'uuid',
        displayKey: 'name',
        allowEmptySelection: true,
      },
      { mode: 'dropdown' },
    )
  const setCompared = (picked: readonly ListElement[]) =>
    set({
      elementIdsForDuplicateCheck:
        picked.length === 0 || picked.length === fields().length ? null : picked.map(({ id }) => id),
    })
  const isForNewEntries = () => list().settings?.createEntriesUsingFormViewUUID === view.uuid
  async function useForNewEntries(isOn: boolean): Promise<boolean> {
    // For others a form that only its maker sees does not exist.
    if (isOn && !view.isPublic) {
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('FORM_SETTINGS.SHARE_QUESTION'),
        text: text('FORM_SETTINGS.SHARE_QUESTION_TEXT'),
        okButtonText: text('BUTTONS.SHARE'),
      })
      if (!(await isConfirmed(question))) return false
      view.isPublic = true
      view.triggerChange()
      await view.save()
    }
    const settings = { createEntriesUsingFormViewUUID: isOn ? view.uuid : null }
    await store.dispatch(store.list({ id: listId }).update({ settings }))
    return true
  }
  const flag = (
    name: 'showNumberingForControls' | 'showProgress' | 'hideBranding' | 'findDuplicates',
    title: string,
  ) => (
    <CheckboxRow title={title} value={settings$.getValue()[name] === true} onChange={isOn => set({ [name]: isOn })} />
  )
  return () => {
    const { findDuplicates, captcha = 'tavrik' } = settings$.getValue()
    const role = findRole(list().publicAccess?.roleId)
    const guestsCantRead = list().isPublic && !role?.permissions.includes('getListEntries')
    return (
      <>
        <ListSection>
          {flag('showNumberingForControls', text('FORM_SETTINGS.NUMBERING'))}
          {flag('showProgress', text('FORM_SETTINGS.PROGRESS'))}
          {flag('hideBranding', text('FORM_SETTINGS.HIDE_BRANDING'))}
          {hasPermissionsInResource({ listId, permissions: ['updateList'] }) && (
            <CheckboxRow
              title={text('FORM_SETTINGS.FOR_NEW_ENTRIES')}
              value={isForNewEntries()}
              onChange={useForNewEntries}
            />
          )}
          {flag('findDuplicates', text('FORM_SETTINGS.FIND_DUPLICATES'))}
        </ListSection>
        {findDuplicates && guestsCantRead && (
          <Notice kind="warning">{text('FORM_SETTINGS.GUESTS_CANT_COMPARE')}</Notice>
        )}
        {findDuplicates && (
          <Field label={text('FORM_SETTINGS.COMPARED')}>
            <Choice opens={pickCompared} onResult={setCompared}>
              {joinNames(compared().map(({ name }) => name)) || text('FORM_SETTINGS.ALL_FIELDS')}
            </Choice>
          </Field>
        )}
        <Field label={text('FORM_SETTINGS.CAPTCHA')} hint={text(`FORM_SETTINGS.CAPTCHA_HINT.${captcha}`)}>
          <Select
            value={captcha}
            options={captchas
              // Without a provider such a form shows our own.
              .filter(key => key !== 'recaptcha' || captchaSiteKey || captcha === key)
              .map(value => ({ value, title: text(`FORM_SETTINGS.CAPTCHA.${value}`) }))}
            onChange={chosen => set({ captcha: chosen })}
          />
        </Field>
        <MailSettings view={view} list={list()} listElements$={listElements$} />
        <InLine view={view} list={list()} listElements$={listElements$} />
      </>
    )
  }
})
