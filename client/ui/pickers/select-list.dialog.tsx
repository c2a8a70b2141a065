import { findService, type Scope, text } from '#client/core'
import type { List, Workspace } from '#contract/lists'
import type { ListResourceType } from '#shared/constants/data-model/resources'
import { defineDialog } from '../dialog/dialog'
import { findDialog } from '../dialog/find-dialog'
import { DialogHeader } from '../dialog/page-parts'
import { ResourceIcon } from '../image/resource-icon'
import { Loaded } from '../load/loaded'
import { OptionList } from '../select/option-list'
import { type Choices, create } from '../select/options'
import { withWholeInput } from '../select/whole-input'
import { loadWorkspaces } from './places'

export interface SelectListInput {
  selectedList?: List | null
  /** Without it: all that this person sees. */
  getWorkspacesWithLists?: () => readonly Workspace[] | Promise<readonly Workspace[]>
  /** Stand first, of whatever kind they are. */
  recentLists?: readonly List[]
  dialogTitle?: string
  isListDisabled?: (list: List) => boolean
  listType?: ListResourceType
  /** Only together with `listType`. */
  offerCreation?: boolean
  nullable?: boolean
  nullOptionTitle?: string
}

/** A list may stand twice: among the recent ones, and in its workspace. */
interface Option {
  section: { id: string; title: string }
  list: List
}

function optionsOf(
  scope: Scope,
  workspaces: readonly Workspace[],
  { recentLists = [], listType }: SelectListInput,
): Option[] {
  const recent = { id: 'recent-lists', title: text('ADD_ENTRY_CONTROL.RECENTLY_SELECTED') }
  const naming = findService(scope, 'SharedAppLogic')
  const ofWorkspace = (workspace: Workspace) =>
    (workspace.lists ?? [])
      .filter(list => !listType || list.resourceType === listType)
      .map(list => ({
        section: { id: workspace.uuid, title: naming?.getWorkspaceName(workspace) ?? workspace.name },
        list,
      }))
  return [...recentLists.map(list => ({ section: recent, list })), ...workspaces.flatMap(ofWorkspace)]
}

/** One list, by workspace. The first press chooses. */
export const SelectListDialog = withWholeInput(
  defineDialog<{ given: SelectListInput }, List | null>(
    'SelectListDialog',
    { size: 'small', isForm: false },
    ({ given$ }, scope, $dialog) => {
      const given = given$.getValue()
      const { selectedList = null, listType, offerCreation, nullable } = given
      const workspaces = loadWorkspaces(scope, given.getWorkspacesWithLists)
      const title = () => given.dialogTitle ?? text('LOCATION')
      if (offerCreation && !listType)
        console.warn('SelectListDialog: offerCreation is only supported if a listType is passed.')
      const createList = offerCreation && listType && findDialog(scope, 'CreateListDialog')

      $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
        const isChoice =
          isSubmit && reasonToClose !== $dialog.reasonsToClose.backButtonClicked && (selectedList || nullable)
        if (isChoice) resolve(selectedList)
        else reject()
      })

      function drawOptions(all: readonly Workspace[]) {
        const options = optionsOf(scope, all, given)
        const titles = new Map(options.map(({ section }) => [section.id, section.title]))
        const workspace = all.find(({ id }) => id === selectedList?.workspaceId)
        const creation = createList && {
          createButtonText: text('UI.PICKER.CREATE_LIST'),
          createOption: async () =>
            ({
              list: await createList({
                showWorkspaces: true,
                workspace,
                listPrototype: { resourceType: listType },
              }).open(),
            }) as Option,
        }
        const choices: Choices<Option> = {
          options,
          getKeyForOption: ({ section, list }) => `${section.id}-${list.uuid}`,
          getTitleForOption: ({ list }) => list.name,
          getAlsoFoundBy: ({ section }) => section.title,
          drawIconForOption: ({ list }) => <ResourceIcon resource={list} resourceType="list" size="bare" />,
          groupBy: ({ section }) => section.id,
          getTitleForGroup: id => titles.get(id),
          isOptionDisabled: ({ list }) => given.isListDisabled?.(list) ?? false,
          ...creation,
        }
        return (
          <OptionList
            choices={choices}
            options={options}
            label={title()}
            hasSearch
            emptyText={text('UI.PICKER.NO_LISTS')}
            none={nullable ? (given.nullOptionTitle ?? text('NO_SELECTION')) : undefined}
            isSelected={option => option?.list.uuid === selectedList?.uuid}
            onPress={option => void $dialog.finish(option?.list ?? null)}
            onCreate={async () => {
              const made = await create(choices)
              if (made) void $dialog.finish(made.list)
            }}
          />
        )
      }
      return () => (
        <>
          <DialogHeader title={title()} />
          <Loaded of={workspaces}>{drawOptions}</Loaded>
        </>
      )
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    SelectListDialog: typeof SelectListDialog
  }
}
