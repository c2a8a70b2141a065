import './form-view.css'
import { ifRefused, ignoreCancel, joinNames, keepTrying, ObservableValue, peek, text } from '#client/core'
import { makePublicRole } from '#client/forms'
import type { OpenListView } from '#client/lists'
import {
  Button,
  CopiedInput,
  DialogContent,
  DialogHeader,
  defineDialog,
  Field,
  ListRow,
  ListSection,
  Notice,
  SwitchRow,
} from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { elementsOf, readPages } from '#shared/forms/pages'
import { seesElement } from '#shared/lists/sees-element'
import { findRole, roles } from '#shared/people/roles'

/** Opens a form to everybody who has its link. They see nothing else of the list, unless it was more open before. */
export const PublishFormDialog = defineDialog<{ list: List; view: OpenListView }>(
  'PublishFormDialog',
  { size: 'medium', isForm: false },
  ({ list$, view$ }, scope, { containerKey }) => {
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const view = peek(view$)
    const listId = peek(list$).id
    const publicRole = makePublicRole(scope)
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const getList = () => allListsById$.getValue()[listId] ?? list$.getValue()
    const isShown$ = ObservableValue(view.isPublic === true)
    scope.own(view.onChange(() => isShown$.setValue(view.isPublic === true)))

    /** What the form asks for, though strangers don't see it. The server takes no answer to that. */
    const hidden$ = ObservableValue<readonly ListElement[]>([])
    async function findHidden(): Promise<void> {
      const [access, listElements] = await Promise.all([
        publicRole.findAccess(listId),
        store.elements({ listId }).load(),
      ])
      const asked = elementsOf(readPages({ settings: view.settings, list: getList(), listElements }, text))
      hidden$.setValue(access ? asked.filter(element => !seesElement(access, element)) : [])
    }
    // Whoever may not see the accesses can't change them either.
    const lookForHidden = keepTrying(scope, () => findHidden().catch(ifRefused(undefined)))
    scope.own(store.list({ id: listId }).subscribe(lookForHidden))
    lookForHidden()
    async function chooseFields(): Promise<void> {
      const access = await publicRole.findAccess(listId)
      if (access) await dialogs.show('ListAccessDetailsDialog', { list: getList(), access }, { containerKey })
      lookForHidden()
    }

    async function publish(isOn: boolean): Promise<boolean> {
      if (!isOn) return store.dispatch(store.list({ id: listId }).unpublish()).then(() => true)
      const { id: roleId } = roles.writeOnlyListUser
      if (!getList().isPublic && !(await publicRole.set(getList(), roleId, view.name || undefined))) return false
      await showForm()
      // Strangers who may only read the list stay that way until somebody gives them another role.
      return findRole(getList().publicAccess?.roleId)?.permissions.includes('createListEntries') !== false
    }
    async function showForm(): Promise<void> {
      if (view.isPublic) return
      view.isPublic = true
      view.triggerChange()
      await view.save()
    }
    const copyable = (label: string, code: string) => (
      <Field label={label}>
        <CopiedInput value={code} />
      </Field>
    )
    return () => {
      const list = getList()
      const role = findRole(list.publicAccess?.roleId)
      const takesAnswers = role?.permissions.includes('createListEntries')
      const isOpen = Boolean(list.isPublic) && isShown$.getValue() && takesAnswers !== false
      const link = scope.service('TavrikUrlService').getPublicFormUrl({
        listShortId: list.shortId as string,
        listName: list.name,
        viewShortId: view.shortId,
      })
      const readsMore = Boolean(list.isPublic) && role?.permissions.includes('getListEntries')
      return (
        <>
          <DialogHeader title={text('FORM_VIEW.PUBLISH')} />
          <DialogContent>
            <div class="ui-form">
              <ListSection
                footer={isOpen ? text('PUBLISH_FORM.IS_OPEN') : !readsMore && text('PUBLISH_FORM.IS_CLOSED')}
              >
                <SwitchRow icon="world" title={text('PUBLISH_FORM.OPEN')} value={isOpen} onChange={publish} />
                {list.isPublic && isShown$.getValue() && role && (
                  <ListRow
                    title={text('PUBLISH_FORM.ROLE')}
                    right={text(role.translateId)}
                    opens="dropdown"
                    onPress={event => publicRole.choose(list, event.currentTarget as Element)}
                  />
                )}
              </ListSection>
              {list.isPublic && takesAnswers === false && (
                <Notice kind="warning">{text('PUBLISH_FORM.ROLE_ONLY_READS')}</Notice>
              )}
              {isOpen && hidden$.getValue().length > 0 && (
                <Notice
                  kind="warning"
                  action={
                    <Button size="s" onPress={() => void chooseFields().catch(ignoreCancel)}>
                      {text('PUBLISH_FORM.CHOOSE_FIELDS')}
                    </Button>
                  }
                >
                  {text('PUBLISH_FORM.HIDDEN_FIELDS', {
                    fields: joinNames(hidden$.getValue().map(({ name }) => name)),
                  })}
                </Notice>
              )}
              {readsMore && <Notice kind="warning">{text('PUBLISH_FORM.GUESTS_READ')}</Notice>}
              {isOpen && copyable(text('PUBLISH_FORM.LINK'), link)}
              {isOpen &&
                copyable(
                  text('PUBLISH_FORM.EMBED'),
                  `<iframe src="${link}" style="width: 100%; min-height: 700px; border: 0" title="${list.name.replace(/["&<>]/g, '')}"></iframe>`,
                )}
              {isOpen && <p class="ui-field__hint">{text('PUBLISH_FORM.PREFILLED_HINT')}</p>}
            </div>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    PublishFormDialog: typeof PublishFormDialog
  }
}
