import { sortBy } from 'es-toolkit'
import { joinSentences, ObservableValue, peek, text } from '#client/core'
import {
  CopiedInput,
  DialogContent,
  DialogHeader,
  defineDialog,
  Field,
  isConfirmed,
  ListRow,
  ListSection,
  Notice,
  SwitchRow,
} from '#client/ui'
import type { List } from '#contract/lists'
import type { ListView } from '#contract/views'
import type { Permission } from '#shared/people/roles'
import { findRole } from '#shared/people/roles'
import { listViewModi } from '#shared/views/view-types'
import { findFirstView } from './first-view'
import { sayPublished, takesEntriesOnly } from './say-published'

/** Opens a list to everybody who has its link, and says which of its views they see. */
export const PublishListDialog = defineDialog<{ list: List }>(
  'PublishListDialog',
  { size: 'medium', isForm: false },
  ({ list$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const dialogs = scope.service('TavrikUiDialogService')
    const urls = scope.service('TavrikUrlService')
    const collection = scope.service('CollectionService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const listId = peek(list$).id
    const { containerKey } = $dialog
    const getList = () => allListsById$.getValue()[listId] ?? list$.getValue()
    const may = (permission: Permission) => hasPermissionsInResource({ listId, permissions: [permission] })
    const views$ = ObservableValue<readonly ListView[]>([])
    scope.own(store.listViews({ listId }).stream(views => views$.setValue(sortBy(views, ['name']))))
    /** Those with which a link can open. Where strangers see no entries, all but forms would be closed doors. */
    function getPublicViews(): readonly ListView[] {
      const views = views$.getValue().filter(({ isPublic }) => isPublic)
      const forms = takesEntriesOnly(getList()) ? views.filter(({ type }) => type === listViewModi.FORM) : []
      return forms.length ? forms : views
    }

    async function setPublished(isPublished: boolean): Promise<boolean> {
      if (!isPublished) return store.dispatch(store.list({ id: listId }).unpublish()).then(() => true)
      const values = { list: getList().name }
      // It may have been open for its form alone: then its answers would be readable, too.
      const hasForm = views$.getValue().some(({ type, isPublic }) => isPublic && type === listViewModi.FORM)
      const question = scope.service('TavrikConfirmService').confirm({
        title: text('LIST_ADD_ONS.PUBLISH.NAME', values),
        text: joinSentences([
          text('LIST_ADD_ONS.PUBLISH.PUBLISH_CONFIRM_MESSAGE', values),
          hasForm && text('LIST_ADD_ONS.PUBLISH.ALSO_ANSWERS'),
        ]),
        okButtonText: text('BUTTONS.PUBLISH'),
      })
      return (await isConfirmed(question)) && store.dispatch(store.list({ id: listId }).publish()).then(() => true)
    }
    async function openRole(): Promise<void> {
      const accesses = await store.listAccesses({ listId }).load()
      const access = accesses.find(({ provider }) => provider === 'public')
      if (access) await dialogs.show('ListAccessDetailsDialog', { list: getList(), access }, { containerKey })
    }
    const openPreview = () =>
      dialogs.show('PublishListPreviewDialog', { list: getList(), publicViews: getPublicViews() })
    const setView = ({ uuid }: ListView, isPublic: boolean) =>
      store.dispatch(store.listView({ listId, uuid }).update({ isPublic }))

    function drawLink(list: List) {
      const view = findFirstView(collection.getView(), getPublicViews())
      if (!view)
        return (
          <Notice kind="warning" icon="eye-off">
            {text('SHARING.NO_PUBLIC_VIEW')}
          </Notice>
        )
      const link = urls.getPublicListUrl({
        listShortId: list.shortId as string,
        listName: list.name,
        viewShortId: view.shortId ?? undefined,
      })
      return (
        <Field label={text('LIST_ADD_ONS.PUBLISH.SHARE_LINK')}>
          <CopiedInput value={link} />
        </Field>
      )
    }

    return () => {
      const list = getList()
      const isPublic = Boolean(list.isPublic)
      const role = findRole(list.publicAccess?.roleId)
      return (
        <>
          <DialogHeader title={text('PUBLIC_ACCESS')} />
          <DialogContent>
            <div class="ui-form">
              <ListSection footer={sayPublished(list)}>
                <SwitchRow
                  title={text('PUBLISHED')}
                  icon="world"
                  value={isPublic}
                  onChange={setPublished}
                  isDisabled={!may(isPublic ? 'unpublishList' : 'publishList')}
                />
                {isPublic && role && (
                  <ListRow
                    title={text('SHARING.WHO_HAS_IT')}
                    right={text(role.translateId)}
                    opens="page"
                    isDisabled={!may('assignRolesInList')}
                    onPress={() => openRole()}
                  />
                )}
              </ListSection>
              {isPublic && drawLink(list)}
              {isPublic && getPublicViews().length > 0 && (
                <ListSection>
                  <ListRow
                    icon="eye"
                    title={text('SHARING.PREVIEW_AND_EMBED')}
                    opens="page"
                    onPress={() => openPreview()}
                  />
                </ListSection>
              )}
              <ListSection header={text('SHARING.PUBLIC_VIEWS')} footer={text('SHARING.PUBLIC_VIEWS_HINT')}>
                {views$.getValue().map(view => (
                  <SwitchRow
                    key={view.uuid}
                    title={view.name}
                    value={view.isPublic}
                    onChange={isShown => setView(view, isShown)}
                    isDisabled={!may('updateListViews')}
                  />
                ))}
              </ListSection>
            </div>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    PublishListDialog: typeof PublishListDialog
  }
}
