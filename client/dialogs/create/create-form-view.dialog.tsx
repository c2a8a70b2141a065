import { ObservableValue, peek, text } from '#client/core'
import { makeSending } from '#client/shell'
import {
  DialogForm,
  DialogHeader,
  DialogToggle,
  defineDialog,
  FormErrorMessage,
  ListSection,
  NameField,
} from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import type { ListView } from '#contract/views'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { belowItsRow, PlaceRow } from '../place-row'
import { makeFolderChoice } from './choose-folder'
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
    const showsLists = peek(props.showListSelection$) !== false
    const showsFolders = peek(props.showWorkspaceSelection$) !== false
    const name$ = ObservableValue('')
    const list$ = ObservableValue<List | null>(null)
    const folders = makeFolderChoice(scope, () => props.workspace$.getValue())
    const { send, renderFailure } = makeSending(scope)
    /** The same at every attempt: one whose answer got lost has made them all the same. */
    const uuids = { list: createUUID(), view: createUUID() }

    async function findList(name: string): Promise<List | undefined> {
      const list = peek(list$)
      if (list) return list
      const folder = await folders.findFolder(async creation => (await send(creation))?.result)
      if (!folder) return undefined
      const action = store.workspace({ id: folder.id }).createList({ uuid: uuids.list, name, resourceType: 'database' })
      const made = await send(action)
      if (made) reveal(scope, folder.organizationId, folder.id)
      return made?.result
    }
    $dialog.onConfirm(async resolve => {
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
    const noPlace$ = scope.ComputedObservableValue(() => (list$.getValue() ? undefined : folders.missing$.getValue()))
    return () => {
      const list = list$.getValue()
      return (
        <>
          <DialogHeader title={text('CREATE_NEW_FORM')} submit={text('BUTTONS.CREATE')} />
          <DialogForm>
            <NameField value$={name$} autofocus={{ onMobile: true }} />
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
              {!list && folders.renderFolderRow(showsFolders)}
            </ListSection>
            <FormErrorMessage message$={noPlace$} />
            {renderFailure()}
          </DialogForm>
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
