import './filter-dialogs.css'
import { ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  ListRow,
  ListSection,
  ResourceIcon,
  type ResourceOption,
  Tab,
  Tabs,
} from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import type { SourceFilter } from '#shared/filters/source-filter'

interface SourceFilterEditInput {
  sourceFilter?: SourceFilter | null
  /** What may be chosen from. Without them nothing is counted. */
  selectableLists?: readonly List[]
  selectableWorkspaces?: readonly Workspace[]
  showListsCount?: boolean
}
type Nested = Workspace & { workspaces?: readonly Nested[] }

const idsOfWorkspace = ({ id, workspaces = [] }: Nested): number[] => [
  id as number,
  ...workspaces.flatMap(idsOfWorkspace),
]
const listsOfWorkspace = ({ lists = [], workspaces = [] }: Nested): number[] => [
  ...lists.flatMap(({ id }) => id ?? []),
  ...workspaces.flatMap(listsOfWorkspace),
]

/** From which lists a view over many lists draws: all but some, or only some. */
export const SourceFilterEditDialog = defineDialog<SourceFilterEditInput, SourceFilter>(
  'SourceFilterEditDialog',
  { size: 'small', isForm: true },
  (props, scope, $dialog) => {
    const { modes, getDefaultSourceFilter } = scope.service('UserViewSourceSelectionService')
    const { listsById$, workspacesById$, buildNestedWorkspaces, workspaces$ } =
      scope.service('WorkspacesAndListsLiveCache')
    const dialogs = scope.service('TavrikUiDialogService')
    const given = peek(props.sourceFilter$) ?? getDefaultSourceFilter()
    const selectableLists = peek(props.selectableLists$)

    const mode$ = ObservableValue(given.mode ?? 'denyList')
    const selection$ = ObservableValue<readonly ResourceOption[]>(readSelection())
    scope.own(mode$.onChange(() => selection$.setValue([])))

    const isSelectable = ({ id }: List) => !selectableLists || selectableLists.some(list => list.id === id)
    /** A chosen workspace covers all that lies below it. */
    function readSelection(): ResourceOption[] {
      const [lists, workspaces] = [peek(listsById$), peek(workspacesById$)]
      return [
        ...(given.listIds ?? []).flatMap((id): ResourceOption[] => {
          const resource = lists[id]
          return resource ? [{ type: 'list', resource }] : []
        }),
        ...(given.workspaceIds ?? []).flatMap((id): ResourceOption[] => {
          const resource = workspaces[id]
          return resource ? [{ type: 'workspace', resource }] : []
        }),
      ]
    }

    const nested$ = scope.ComputedObservableValue(
      () => buildNestedWorkspaces(workspaces$.getValue()) as readonly Nested[],
    )
    const findNested = (id: number | undefined, among: readonly Nested[] = nested$.getValue()): Nested | undefined => {
      for (const workspace of among) {
        const found = workspace.id === id ? workspace : findNested(id, workspace.workspaces ?? [])
        if (found) return found
      }
      return undefined
    }
    function countSelected(): number {
      const ids = selection$
        .getValue()
        .flatMap(({ type, resource }) =>
          type === 'list' ? (resource.id ?? []) : listsOfWorkspace(findNested(resource.id) ?? (resource as Nested)),
        )
      return (selectableLists ?? []).filter(({ id }) => ids.includes(id as number)).length
    }

    $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
      if (!isSubmit && reasonToClose !== reasonsToCloseDialog.clickOutside) return reject()
      const selection = peek(selection$)
      return resolve({
        ...given,
        mode: peek(mode$),
        listIds: selection.flatMap(({ type, resource }) => (type === 'list' ? (resource.id ?? []) : [])),
        workspaceIds: selection.flatMap(({ type, resource }) =>
          type === 'workspace' ? idsOfWorkspace(findNested(resource.id) ?? (resource as Nested)) : [],
        ),
      })
    })

    function getSelectableWorkspaces(): readonly Workspace[] | undefined {
      const workspaces = peek(props.selectableWorkspaces$)
      if (workspaces || !selectableLists?.length) return workspaces
      return peek(workspaces$).flatMap(workspace => {
        const lists = workspace.lists?.filter(isSelectable) ?? []
        return lists.length ? [{ ...workspace, lists }] : []
      })
    }
    async function choose(): Promise<void> {
      const chosen = await dialogs.show('SelectMultipleResourcesDialog', {
        initialOptions: peek(selection$),
        selectableWorkspaces: getSelectableWorkspaces(),
        considerResourceVisibilityForImplicitSelection: false,
      })
      if (chosen) selection$.setValue(chosen)
    }
    const remove = (option: ResourceOption) => selection$.setValue(peek(selection$).filter(each => each !== option))

    return () => {
      const total = selectableLists?.length ?? 0
      const selected = countSelected()
      const filteredTotal = mode$.getValue() === 'allowList' ? selected : total - selected
      return (
        <>
          <DialogHeader title={text('PERSONAL_VIEWS.SOURCES.TITLE')} submit={text('BUTTONS.SAVE')} />
          <DialogContent>
            <div class="tavrik-filter-mode">
              <Tabs label={text('PERSONAL_VIEWS.SOURCES.TITLE')} value$={mode$}>
                {modes.map(({ id, translateId }) => (
                  <Tab key={id} of={id}>
                    {text(translateId)}
                  </Tab>
                ))}
              </Tabs>
            </div>
            <ListSection>
              {selection$.getValue().map(option => (
                <ListRow
                  key={option.resource.uuid}
                  left={<ResourceIcon resource={option.resource} resourceType={option.type} size="bare" />}
                  title={option.resource.name}
                  actions={
                    <Button
                      kind="quiet"
                      size="s"
                      icon="x"
                      label={text('PERSONAL_VIEWS.SOURCES.REMOVE', { name: option.resource.name })}
                      onPress={() => remove(option)}
                    />
                  }
                />
              ))}
              <ListRow
                icon="plus"
                kind="action"
                title={text('PERSONAL_VIEWS.SOURCES.CHOOSE')}
                onPress={() => void choose()}
              />
            </ListSection>
            {selectableLists && props.showListsCount$.getValue() !== false && (
              <p class="ui-meta">{text('PERSONAL_VIEWS.SOURCES.COUNT', { filteredTotal, total })}</p>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    SourceFilterEditDialog: typeof SourceFilterEditDialog
  }
}
