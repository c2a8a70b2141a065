import { ObservableValue, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import {
  DialogForm,
  DialogHeader,
  DialogToggle,
  defineDialog,
  ListRow,
  ListSection,
  makeForm,
  Notice,
  selectDialog,
  TextField,
} from '#client/ui'
import type { Workspace } from '#contract/lists'
import type { UserView, WorkspaceView } from '#contract/views'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspaceFolder } from '#shared/lists/resource-types'
import { createUUID } from '#shared/utils/random'
import type { UserViewType } from '#shared/views/view-types'
import { getUserViewTypes, type UserViewOption } from './view-types'

interface CreateGlobalViewInput {
  viewType: UserViewType
  parentWorkspaceId?: number
  onlyPrivateUserViews?: boolean
}
interface ViewOwner {
  key: string
  title: string
  /** Nothing for a view that only its owner sees. */
  organizationId?: number
  parent?: Workspace
}

/** A view over many lists: of the user's own, or for all who see the place where it lies. */
export const CreateGlobalViewDialog = defineDialog<
  CreateGlobalViewInput,
  { workspace: Workspace | null; view: UserView | WorkspaceView }
>(
  'CreateGlobalViewDialog',
  { size: 'small', isForm: true, isWizard: true, submitOnEnter: true },
  ({ viewType$, parentWorkspaceId$, onlyPrivateUserViews$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const selection = scope.service('SelectedOrganizationService')
    const { primaryOrganizationId$ } = scope.service('TavrikOrganizationService')
    const { can } = scope.service('UserAccessService')
    const { title, iconClassNames, canBeShared } = getUserViewTypes(scope).find(
      ({ type }) => type === peek(viewType$),
    ) as UserViewOption
    const name$ = ObservableValue('')
    const failure$ = ObservableValue<TavrikError | undefined>(undefined)
    const form = makeForm(scope)

    const personal: ViewOwner = { key: 'personal', title: text('PERSONAL_VIEWS.PRIVATE') }
    const organizationId = peek(selection.selectedOrganizationId$) ?? peek(primaryOrganizationId$)
    const ofOrganization: ViewOwner = {
      key: 'organization',
      title: peek(selection.selectedOrganization$)?.name ?? '',
      organizationId,
    }
    const places: readonly ViewOwner[] = [
      personal,
      ...(can('CREATE_WORKSPACE', { organizationId }) ? [ofOrganization] : []),
      ...peek(selection.workspaces$)
        .filter(folder => isWorkspaceFolder(folder) && can('CREATE_WORKSPACE', { workspaceId: folder.id }))
        .map(parent => ({
          key: parent.uuid,
          title: parent.name,
          organizationId: parent.organizationId ?? organizationId,
          parent,
        })),
    ]
    const canChoose = canBeShared && !peek(onlyPrivateUserViews$) && places.length > 1
    const parentId = peek(parentWorkspaceId$)
    const given = places.find(({ key, parent }) => (parentId ? parent?.id === parentId : key === 'organization'))
    const place$ = ObservableValue((canChoose && given) || personal)

    /** The same at every attempt: one whose answer got lost has made the record all the same. */
    const [workspaceUuid, viewUuid] = [createUUID(), createUUID()]
    async function create() {
      const values = { type: peek(viewType$), name: peek(name$).trim() || title }
      const { organizationId, parent } = peek(place$)
      const how = { waitForServerResponse: true, manualErrorHandling: true }
      if (organizationId === undefined)
        return { workspace: null, view: await store.dispatch(store.userView({ uuid: viewUuid }).create(values), how) }
      const workspace = await store.dispatch(
        store.workspaces().create({
          uuid: workspaceUuid,
          name: values.name,
          resourceType: 'viewContainer',
          iconClassNames,
          organizationId,
          parentWorkspaceId: parent?.id ?? null,
        }),
        how,
      )
      const { create } = store.workspaceView({ workspaceId: workspace.id, uuid: viewUuid })
      const view = await store.dispatch(create(values), how)
      if (parent) scope.service('NavigationCollapseService').openWorkspace({ id: parent.id })
      return { workspace, view }
    }
    $dialog.onConfirm(async resolve => {
      failure$.setValue(undefined)
      try {
        return resolve(await create())
      } catch (error) {
        return failure$.setValue(TavrikError.from(error))
      }
    })

    const choosesPlace = () =>
      selectDialog(
        scope.service('TavrikUiDialogService'),
        {
          titleTranslateId: 'LOCATION',
          options: places,
          initialOption: peek(place$),
          key: 'key',
          displayKey: 'title',
        },
        { mode: 'dropdown' },
      )
    return () => (
      <>
        <DialogHeader title={title} submit={text('BUTTONS.CREATE')} />
        <DialogForm of={form}>
          <TextField label={text('PLACES.NAME')} value$={name$} placeholder={title} autofocus={{ onMobile: true }} />
          {canChoose && (
            <ListSection>
              <DialogToggle opens={choosesPlace} onResult={place => place$.setValue(place)}>
                <ListRow tag="button" opens="dropdown" title={text('LOCATION')} right={place$.getValue().title} />
              </DialogToggle>
            </ListSection>
          )}
          {failure$.getValue() && <Notice kind="error">{describeError(failure$.getValue() as TavrikError)}</Notice>}
        </DialogForm>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateGlobalViewDialog: typeof CreateGlobalViewDialog
  }
}
