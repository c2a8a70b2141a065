import { ObservableValue, peek, text } from '#client/core'
import { pathOfWorkspace } from '#client/lists'
import { makeSending } from '#client/shell'
import {
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  Form,
  FormErrorMessage,
  ListRow,
  ListSection,
  makeForm,
  selectDialog,
  TextField,
} from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import type { ListView } from '#contract/views'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { belowItsRow, PlaceRow } from '../place-row'
import { reveal } from './creating'

interface CreateFormInput {
  /** Proposed for the new list, if lists can be made in it. */
  workspace?: Workspace | null
  /** Both are, unless it says otherwise. */
  showListSelection?: boolean
  showWorkspaceSelection?: boolean
}

/** A form for a list that is there already, or with a list of its own. */
export const CreateFormViewDialog = defineDialog<CreateFormInput, ListView>(
  'CreateFormViewDialog',
  { size: 'small', isForm: true, isWizard: true },
  (props, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const store = scope.service('TavrikStore')
    const { can } = scope.service('UserAccessService')
    const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const showsLists = peek(props.showListSelection$) !== false
    const showsFolders = peek(props.showWorkspaceSelection$) !== false
    const name$ = ObservableValue('')
    const list$ = ObservableValue<List | null>(null)
    const chosen$ = ObservableValue<Workspace | undefined>(undefined)
    const { getFolders, chooseFolder, chooseOrganizationId } = scope.service('CreationPlacesService')
    const folder$ = scope.ComputedObservableValue(() => chosen$.getValue() ?? chooseFolder(props.workspace$.getValue()))
    const form = makeForm(scope)
    const { send, renderFailure } = makeSending(scope)
    /** The same at every attempt: one whose answer got lost has made them all the same. */
    const uuids = { list: createUUID(), view: createUUID() }

    async function findList(name: string): Promise<List | undefined> {
      const list = peek(list$)
      const folder = peek(folder$)
      if (list || !folder) return list ?? undefined
      const action = store.workspace({ id: folder.id }).createList({ uuid: uuids.list, name, resourceType: 'database' })
      const made = await send(action)
      if (made) reveal(scope, folder.organizationId, folder.id)
      return made?.result
    }
    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      if (!isSubmit || reasonToClose === $dialog.reasonsToClose.backButtonClicked) return reject()
      if (!form.check()) return
      const name = peek(name$).trim()
      const listId = (await findList(name))?.id
      if (listId === undefined) return
      const view = { type: viewTypes.FORM, name, isPublic: true }
      const made = await send(store.listView({ listId, uuid: uuids.view }).create(view))
      if (made) resolve(made.result)
    })

    const pickList = () =>
      dialogs.createDialog(
        'SelectListDialog',
        {
          selectedList: peek(list$),
          nullable: showsFolders,
          nullOptionTitle: text('CREATE.NEW_LIST'),
          isListDisabled: ({ id }: List) => !can('CREATE_LIST_VIEW', { listId: id }),
        },
        belowItsRow,
      )
    const createFolder = () =>
      dialogs.createDialog('CreateWorkspaceDialog', {
        workspacePrototype: { resourceType: 'folder', organizationId: chooseOrganizationId() },
      })
    const pickFolder = () =>
      selectDialog(
        dialogs,
        {
          title: text('CREATE.FOLDER'),
          options: getFolders(),
          initialOption: peek(folder$),
          key: 'uuid',
          displayKey: 'name',
          getSubTitleForOption: ({ parentWorkspaceId }) =>
            pathOfWorkspace(peek(allWorkspacesById$)[parentWorkspaceId ?? Number.NaN], peek(allWorkspacesById$)),
          createButtonText: text('CREATE.NEW_FOLDER'),
          createOption: () => createFolder().open(),
        },
        belowItsRow,
      )
    const noPlace$ = scope.ComputedObservableValue(() =>
      list$.getValue() || folder$.getValue() ? undefined : text('CREATE.FOLDER_MISSING'),
    )
    return () => {
      const list = list$.getValue()
      return (
        <>
          <DialogHeader title={text('CREATE_NEW_FORM')} submit={text('BUTTONS.CREATE')} />
          <DialogContent>
            <Form of={form} onSubmit={() => $dialog.submit()}>
              <TextField
                label={text('PLACES.NAME')}
                value$={name$}
                error={name$.getValue().trim() ? undefined : text('PLACES.NAME_MISSING')}
                autofocus={{ onMobile: true }}
              />
              <ListSection footer={list ? undefined : text('CREATE.FORM_HAS_LIST')}>
                {showsLists && (
                  <DialogToggle opens={pickList} onResult={picked => list$.setValue(picked)}>
                    <PlaceRow
                      tag="button"
                      title={text('CREATE.ANSWERS_GO_TO')}
                      place={list?.name ?? text('CREATE.NEW_LIST')}
                      opens="dropdown"
                    />
                  </DialogToggle>
                )}
                {!list && !folder$.getValue() && (
                  <DialogToggle opens={createFolder} onResult={made => chosen$.setValue(made)}>
                    <ListRow
                      tag="button"
                      kind="action"
                      icon="folder-plus"
                      title={text('CREATE.NEW_FOLDER')}
                      subTitle={text('CREATE.LISTS_LIE_IN_FOLDERS')}
                    />
                  </DialogToggle>
                )}
                {showsFolders && !list && folder$.getValue() && (
                  <DialogToggle opens={pickFolder} onResult={picked => chosen$.setValue(picked)}>
                    <PlaceRow
                      tag="button"
                      title={text('CREATE.FOLDER')}
                      place={folder$.getValue()?.name}
                      opens="dropdown"
                    />
                  </DialogToggle>
                )}
              </ListSection>
              <FormErrorMessage message$={noPlace$} />
              {renderFailure()}
            </Form>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateFormViewDialog: typeof CreateFormViewDialog
  }
}
