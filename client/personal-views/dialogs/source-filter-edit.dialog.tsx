import './filter-dialogs.css'
import { uniq } from 'es-toolkit'
import { ignoreCancel, ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  ListRow,
  ListSection,
  multiSelectDialog,
  ResourceIcon,
  type ResourceOption,
  Tab,
  Tabs,
} from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import type { Organization } from '#contract/organizations'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { buildWorkspaceIdToPath, type SourceFilter } from '#shared/filters/source-filter'
import { isListDatabase } from '#shared/lists/resource-types'

interface SourceFilterEditInput {
  sourceFilter?: SourceFilter | null
  /** What may be chosen from. Without them nothing is counted. */
  selectableLists?: readonly List[]
  selectableWorkspaces?: readonly Workspace[]
  showListsCount?: boolean
}
type Nested = Workspace & { workspaces?: readonly Nested[] }

const idsOfWorkspace = ({ id, workspaces = [] }: Nested): number[] => [id, ...workspaces.flatMap(idsOfWorkspace)]

/** From which lists a view over many lists draws: all but some, or only some. */
export const SourceFilterEditDialog = defineDialog<SourceFilterEditInput, SourceFilter>(
  'SourceFilterEditDialog',
  { size: 'small', isForm: true },
  (props, scope, $dialog) => {
    const { modes, getDefaultSourceFilter, filterListsThatMatchSourceFilter } = scope.service(
      'UserViewSourceSelectionService',
    )
    const { organizationsById$ } = scope.service('TavrikOrganizationService')
    const { listsById$, workspacesById$, buildNestedWorkspaces, workspaces$ } =
      scope.service('WorkspacesAndListsLiveCache')
    const { getWorkspaceName } = scope.service('SharedAppLogic')
    const dialogs = scope.service('TavrikUiDialogService')
    const given = peek(props.sourceFilter$) ?? getDefaultSourceFilter()
    const selectableLists = peek(props.selectableLists$)

    const mode$ = ObservableValue(given.mode ?? 'denyList')
    const selection$ = ObservableValue<readonly ResourceOption[]>(readSelection())
    const organizationIds$ = ObservableValue<readonly number[]>(given.organizationIds ?? [])
    scope.own(
      mode$.onChange(() => {
        selection$.setValue([])
        organizationIds$.setValue([])
      }),
    )

    const isSelectable = ({ id }: List) => !selectableLists || selectableLists.some(list => list.id === id)
    /** Whoever looks for theirs learns why it is not there. */
    const lacksDatabases = () =>
      Object.values(listsById$.getValue()).some(list => list && isListDatabase(list) && !isSelectable(list)) &&
      !selectableLists?.some(isListDatabase)
    /** A chosen workspace covers all that lies below it: the filter names that too, and people see what they chose. */
    function readSelection(): ResourceOption[] {
      const lists = peek(listsById$)
      const workspaces = peek(workspacesById$)
      const paths = buildWorkspaceIdToPath(peek(workspaces$))
      const isCovered = (id: number) =>
        paths.get(id)?.some(around => around !== id && given.workspaceIds?.includes(around)) ?? false
      return [
        ...(given.listIds ?? []).flatMap((id): ResourceOption[] => {
          const resource = lists[id]
          return resource ? [{ type: 'list', resource }] : []
        }),
        ...(given.workspaceIds ?? []).flatMap((id): ResourceOption[] => {
          const resource = workspaces[id]
          return resource && !isCovered(id) ? [{ type: 'workspace', resource }] : []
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
    const getFilter = (): SourceFilter => {
      const selection = selection$.getValue()
      return {
        ...given,
        mode: mode$.getValue(),
        listIds: selection.flatMap(({ type, resource }) => (type === 'list' ? (resource.id ?? []) : [])),
        workspaceIds: uniq(
          selection.flatMap(({ type, resource }) =>
            type === 'workspace' ? idsOfWorkspace(findNested(resource.id) ?? (resource as Nested)) : [],
          ),
        ),
        organizationIds: organizationIds$.getValue(),
      }
    }

    $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
      if (!isSubmit && reasonToClose !== reasonsToCloseDialog.clickOutside) return reject()
      return resolve(getFilter())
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
        // Of whatever the caller names nothing is left out.
        hasPrivateChats: peek(props.selectableWorkspaces$) !== undefined,
        considerResourceVisibilityForImplicitSelection: false,
      })
      if (chosen) selection$.setValue(chosen)
    }

    /** Those that have any of what can be chosen. With one alone there is nothing to choose. */
    const getOrganizations = (): readonly Organization[] => {
      const workspaces = workspacesById$.getValue()
      const around = (selectableLists ?? []).map(({ workspaceId }) => workspaces[workspaceId])
      const ids = new Set([...around, ...(peek(props.selectableWorkspaces$) ?? [])].map(each => each?.organizationId))
      return Object.values(organizationsById$.getValue()).filter(({ id }) => ids.has(id))
    }
    async function chooseOrganizations(): Promise<void> {
      const options = getOrganizations()
      const chosen = await multiSelectDialog(dialogs, {
        title: text('ORGANIZATIONS.ORGANIZATIONS'),
        options,
        initialOptions: options.filter(({ id }) => peek(organizationIds$).includes(id)),
        allowEmptySelection: true,
        key: 'id',
        displayKey: 'name',
      }).open()
      organizationIds$.setValue(chosen.map(({ id }) => id))
    }
    const removeOrganization = (removed: number) =>
      organizationIds$.setValue(peek(organizationIds$).filter(id => id !== removed))
    const remove = (option: ResourceOption) => selection$.setValue(peek(selection$).filter(each => each !== option))

    const named = ({ type, resource }: ResourceOption) =>
      type === 'workspace' ? { ...resource, name: getWorkspaceName(resource) } : resource
    const renderChosen = (
      resourceType: ResourceOption['type'] | 'organization',
      resource: { uuid: string; name: string },
      onRemove: () => void,
    ) => (
      <ListRow
        key={resource.uuid}
        left={<ResourceIcon resource={resource} resourceType={resourceType} size="bare" />}
        title={resource.name}
        actions={
          <Button
            kind="quiet"
            size="s"
            icon="x"
            label={text('PERSONAL_VIEWS.SOURCES.REMOVE', { name: resource.name })}
            onPress={onRemove}
          />
        }
      />
    )
    return () => {
      const total = selectableLists?.length ?? 0
      const filteredTotal = filterListsThatMatchSourceFilter({
        lists: selectableLists,
        sourceFilter: getFilter(),
      }).length
      const organizations = getOrganizations()
      const organizationIds = organizationIds$.getValue()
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
              {organizations
                .filter(({ id }) => organizationIds.includes(id))
                .map(organization =>
                  renderChosen('organization', organization, () => removeOrganization(organization.id)),
                )}
              {selection$.getValue().map(option => renderChosen(option.type, named(option), () => remove(option)))}
              <ListRow
                icon="plus"
                kind="action"
                title={text('PERSONAL_VIEWS.SOURCES.CHOOSE')}
                onPress={() => void choose()}
              />
              {organizations.length > 1 && (
                <ListRow
                  icon="plus"
                  kind="action"
                  title={text('ORGANIZATIONS.ORGANIZATIONS')}
                  onPress={() => void chooseOrganizations().catch(ignoreCancel)}
                />
              )}
            </ListSection>
            {selectableLists && props.showListsCount$.getValue() !== false && (
              <p class="ui-field__hint">{text('PERSONAL_VIEWS.SOURCES.COUNT', { filteredTotal, total })}</p>
            )}
            {lacksDatabases() && <p class="ui-field__hint">{text('PERSONAL_VIEWS.SOURCES.NO_DATABASES')}</p>}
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
