import {
  carryOut,
  joinSentences,
  nameInSentence,
  ObservableValue,
  peek,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { describeDependents, nameReadersOfOne } from '#client/lists'
import { makeSending } from '#client/shell'
import {
  CheckboxRow,
  DialogForm,
  DialogHeader,
  DialogToggle,
  defineDialog,
  ListSection,
  makeForm,
  NameField,
} from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { listVisibilityTypes } from '#shared/constants/data-model/access'
import { createUUID } from '#shared/utils/random'
import { namePartnerLists } from '../partner-lists'
import { belowItsRow, PlaceRow } from '../place-row'

interface Template {
  listToClone?: { id: number; name: string }
  workspaceToClone?: { id: number }
  title?: string
}
interface CloneListInput {
  list?: List | null
  /** A list of a template. It lies nowhere yet, so its copy begins without a folder. */
  isSingleCollectionTemplate?: boolean
  /** All lists of a template. */
  isWorkspaceTemplate?: boolean
  template?: Template
  displayTemplateTitle?: boolean
}

const isClosedToFolder = (list: List | undefined) => list?.visibility === listVisibilityTypes.LIST_MEMBERS

/** A copy of a list, or what a template holds, with or without the entries. */
export const CloneListDialog = defineDialog<CloneListInput>(
  'CloneListDialog',
  { size: 'small', isForm: true },
  (props, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const cache = scope.service('WorkspacesAndListsLiveCache')
    const dialogs = scope.service('TavrikUiDialogService')
    const list = peek(props.list$) ?? undefined
    const template = peek(props.template$)
    const isList = peek(props.isSingleCollectionTemplate$) === true
    const isWorkspace = peek(props.isWorkspaceTemplate$) === true
    const isTemplate = isList || isWorkspace

    const getFolders = () => cache.getWorkspacesInWhichWeCanCreateLists()
    const proposed = isTemplate
      ? undefined
      : (getFolders().find(({ id }) => id === list?.workspaceId) ?? getFolders()[0])
    const folder$ = ObservableValue<Workspace | undefined>(proposed)
    const name$ = ObservableValue(
      isList
        ? (template?.listToClone?.name ?? '')
        : text('DEFAULT_NAME_FOR_CLONED_RESOURCE', { name: list?.name ?? '' }),
    )
    const cloneEntries$ = ObservableValue(true)
    /** The same at every attempt, as is the folder that was made for the copy. */
    const uuid = createUUID()
    const form = makeForm(scope)
    /** Customers, for example, whose turnover is the sum of these orders. */
    const partners$ = ObservableValue('')
    const emptyTotals$ = ObservableValue('')
    if (list && !isTemplate) {
      carryOut(
        store
          .elements({ listId: list.id })
          .load()
          .then(elements => partners$.setValue(namePartnerLists(scope, elements))),
      )
      carryOut(describeDependents(store, [list], 'copied').then(said => emptyTotals$.setValue(said)))
    }
    const { send, renderFailure } = makeSending(scope)

    /** That of the list, where people may make a folder there: another one can be selected. */
    function chooseOrganizationId(): number | undefined {
      const organizationId = peek(cache.allWorkspacesById$)[list?.workspaceId ?? 0]?.organizationId
      const canStay = organizationId && scope.service('UserAccessService').can('CREATE_WORKSPACE', { organizationId })
      return canStay ? organizationId : scope.service('CreationPlacesService').chooseOrganizationId()
    }
    async function findFolderId(): Promise<number | undefined> {
      const present = peek(folder$)?.id
      if (present !== undefined) return present
      const creation = store.workspaces().create({
        uuid: createUUID(),
        name: text('CLONE_LIST_DIALOG.NEW_FOLDER_DEFAULT_NAME'),
        resourceType: 'folder',
        organizationId: chooseOrganizationId(),
      })
      const made = await send(creation)
      if (made) folder$.setValue(made.result)
      return made?.result.id
    }

    /** The dialog has closed by then, so a spinner tells of it. */
    async function clone(workspaceId: number): Promise<unknown> {
      const name = peek(name$).trim()
      const cloneEntries = peek(cloneEntries$)
      if (isWorkspace)
        return scope.service('WorkspaceModelService').cloneAllListsOfWorkspaceToExistingWorkspace({
          sourceWorkspaceAllId: template?.workspaceToClone?.id as number,
          targetWorkspaceAllId: workspaceId,
          cloneEntries,
        })
      if (isList)
        return scope.service('ListModelService').cloneListTemplate({
          listAllId: template?.listToClone?.id as number,
          workspaceAllId: workspaceId,
          payload: { uuid, name, cloneEntries },
        })
      return store.dispatch(store.list({ id: list?.id as number }).clone({ workspaceId, uuid, name, cloneEntries }))
    }

    $dialog.onConfirm(async resolve => {
      if (!isWorkspace && !form.check()) return
      const wasChosen = peek(folder$) !== undefined
      const folderId = await findFolderId()
      if (folderId === undefined) return
      resolve(null)
      // Only the sidebar shows what they have got, and only in a folder of the same organization that was there before.
      const folder = peek(folder$)
      const source = peek(cache.allWorkspacesById$)[list?.workspaceId ?? 0]
      const isBeside = wasChosen && folder?.organizationId === source?.organizationId
      const isInSight = !isTemplate && isBeside && !tavrikIsOnMobilePhone
      const urls = scope.service('TavrikUrlService')
      if (folder && !isInSight) void urls.goToResourceState({ workspace: folder })
      const toasts = scope.service('ToastService')
      const name = peek(name$).trim()
      const copying = clone(folderId)
      toasts
        .createSpinner(copying, { title: text('PLACES.DUPLICATING', { name }) })
        .then(async result => {
          const copy = result as List
          const isClosed = !isTemplate && isClosedToFolder(copy) && !isClosedToFolder(list)
          // What is theirs in the original is theirs in the copy, so that they go on once it is shared.
          const names = list && !isTemplate && !isClosed && (await nameReadersOfOne(scope, list, copy))
          // In a long sidebar it lies out of sight.
          if (!folder || !(isInSight || isClosed || names)) return
          const open = () => void urls.goToResourceState({ list: copy })
          toasts.success(text('PLACES.DUPLICATED', { name, folder: folder.name }), {
            ...(isClosed && { message: text('PLACES.DUPLICATED_FOR_YOU') }),
            ...(names && { message: text('PLACES.DUPLICATED_WITHOUT', { names }) }),
            action: { title: text('BUTTONS.OPEN'), onPress: open },
          })
        })
        .catch(() => {
          if (isTemplate)
            toasts.error(text('CLONE_LIST_DIALOG.ERROR_MESSAGES.CLONE_TEMPLATE_FAILED'), {
              message: text('SENDING.TRY_LATER'),
            })
        })
      scope.service('NavigationCollapseService').openWorkspace({ id: folderId })
    })

    const pickFolder = () =>
      dialogs.createDialog(
        'SelectWorkspaceDialog',
        {
          initialWorkspace: peek(folder$),
          workspaces: getFolders(),
          workspaceType: 'folder',
          offerCreation: true,
        },
        belowItsRow,
      )

    return () => (
      <>
        <DialogHeader
          title={
            isTemplate ? text('CLONE_LIST_DIALOG.HEADING_TEMPLATE') : text('CLONE_RESOURCE', { name: list?.name ?? '' })
          }
          submit={text('DETAILS_VIEW.ACTIONS.DUPLICATE')}
        />
        <DialogForm of={form}>
          {renderFailure()}
          {props.displayTemplateTitle$.getValue() && template?.title && <p class="ui-strong">{template.title}</p>}
          {!isWorkspace && <NameField value$={name$} autofocus={{ selectText: true }} />}
          <ListSection
            footer={
              isTemplate
                ? undefined
                : joinSentences([
                    text('CLONE_LIST_DIALOG.WHAT_STAYS'),
                    partners$.getValue() &&
                      text('CLONE_LIST_DIALOG.KNOW_ONLY_ORIGINAL', { lists: partners$.getValue() }),
                    emptyTotals$.getValue(),
                  ])
            }
          >
            <DialogToggle opens={pickFolder} onResult={picked => folder$.setValue(picked ?? undefined)}>
              <PlaceRow
                tag="button"
                title={text('CREATE.FOLDER')}
                place={folder$.getValue()?.name ?? text('CREATE.NEW_FOLDER')}
                opens="dropdown"
              />
            </DialogToggle>
            <CheckboxRow
              title={text('CLONE_LIST_DIALOG.WITH_ENTRIES', { entryNamePlural: nameInSentence(list, 2) })}
              value$={cloneEntries$}
            />
          </ListSection>
        </DialogForm>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CloneListDialog: typeof CloneListDialog
  }
}
