/** The screen around a view over many lists: its name, what people can choose of it, and the tools that all have. */
import './view-frame.css'
import { isEqual } from 'es-toolkit'
import type { ComponentChildren } from 'preact'
import {
  component,
  ignoreCancel,
  type ObservableValue,
  peek,
  type Scope,
  TavPortal,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { LateButton, NavigationBar, navigationBarRegions } from '#client/navigation'
import {
  Button,
  Count,
  type Dialog,
  DialogToggle,
  Icon,
  type IconName,
  MenuDialog,
  type MenuItem,
  type MenuItems,
  MenuToggle,
} from '#client/ui'
import type { FilterTree } from '#contract/entries'
import { getAllFilterTerms } from '#shared/filters/filter-tree'
import { isSourceFilterEmpty, type SourceFilter } from '#shared/filters/source-filter'
import { type ViewType, viewTypes } from '#shared/views/view-types'
import { makeViewRights, type PersonalView } from './open-view'
import { WorkspaceViewTabs } from './workspace-view-tabs'

/** A button in the bar. Phones have it in their menu. */
export interface ViewTool {
  key: string
  text?: string
  /** What it chooses, where its text only says the present choice: for the menu of phones. */
  name?: string
  /** Names an icon that stands alone. */
  label?: string
  icon?: IconName
  /** Stands for its text where the bar has no room for that. */
  sign?: IconName
  count?: number
  isPressed?: boolean
  /** It leads to a choice. */
  isChoice?: boolean
  // biome-ignore lint/suspicious/noExplicitAny: whatever its result is
  opens?: () => Dialog<any>
  // biome-ignore lint/suspicious/noExplicitAny: as above
  onResult?: (result: any) => void
  onPress?: () => void
  /** It opens a menu of these. */
  items?: () => MenuItems
}

interface ToolsProps {
  tools?: () => readonly ViewTool[]
  /** Behind the filter. */
  lastTools?: () => readonly ViewTool[]
  menu?: () => MenuItems
  /** False where the view knows no lists to choose from, or has a filter of its own kind. */
  hasSources?: boolean
  hasFilter?: boolean
}

/** The tools of one view, as buttons and as items of a menu. */
export function makeViewTools(
  scope: Scope,
  frame: PersonalView,
  { tools = () => [], lastTools = () => [], menu = () => [], hasSources = true, hasFilter = true }: ToolsProps,
) {
  const dialogs = scope.service('TavrikUiDialogService')
  const { settings$, selectableLists$, lists$, filter, virtualElements$, view } = frame

  const sourceFilterOf = () => settings$.getValue().sourceFilter as SourceFilter | undefined
  const sourcesTool = (): ViewTool => {
    const all = selectableLists$.getValue().length
    const shown = lists$.getValue().length
    return {
      key: 'sources',
      icon: tavrikIsOnMobilePhone ? 'stack-2' : undefined,
      sign: 'stack-2',
      text: isSourceFilterEmpty(sourceFilterOf())
        ? text('PERSONAL_VIEWS.ALL_LISTS')
        : text('PERSONAL_VIEWS.SOME_LISTS', { shown, all }),
      isChoice: true,
      opens: () =>
        dialogs.createDialog(
          'SourceFilterEditDialog',
          { sourceFilter: sourceFilterOf(), selectableLists: peek(selectableLists$) },
          { mode: 'dropdown' },
        ),
      onResult(sourceFilter: SourceFilter) {
        if (!isEqual(sourceFilter, sourceFilterOf())) frame.saveSettings({ sourceFilter })
      },
    }
  }
  const filterTool = (): ViewTool => ({
    key: 'filter',
    icon: 'filter',
    label: text('FILTERS.FILTER'),
    count: getAllFilterTerms(filter.virtualFilterTree$.getValue()).length,
    opens: () =>
      dialogs.createDialog(
        'VirtualFilterDialog',
        {
          virtualElements: peek(virtualElements$) ?? [],
          virtualFilterTree$: filter.virtualFilterTree$ as ObservableValue<FilterTree | null>,
          offerToClearFilter: true,
        },
        { mode: 'dropdown' },
      ),
  })
  const allTools = (): readonly ViewTool[] => [
    ...tools(),
    ...(hasSources ? [sourcesTool()] : []),
    ...(hasFilter ? [filterTool()] : []),
    ...lastTools(),
  ]

  const canChange = makeViewRights(scope)
  const ownItems = (): MenuItems => [
    ...menu(),
    'line',
    canChange(view) && {
      title: text('PERSONAL_VIEWS.DETAILS'),
      icon: 'pencil',
      hasMore: true,
      onPress: () => void dialogs.show('UserViewDetailsDialog', { view }).catch(ignoreCancel),
    },
  ]
  function asItem(tool: ViewTool): MenuItem {
    const { items, opens } = tool
    const title = tool.name ?? tool.text ?? tool.label ?? ''
    const choice = tool.text === title ? undefined : tool.text
    /** The menu has given the focus back to its button by then. */
    const atButton = () => ({ toggleElement: document.activeElement ?? document.body })
    // Each choice has a menu of its own: side by side nobody could tell them apart.
    const openItems = () =>
      items && void dialogs.show(MenuDialog, { items, heading: title }, atButton()).catch(ignoreCancel)
    const openDialog = () => void opens?.().open(atButton()).then(tool.onResult, ignoreCancel)
    return {
      title,
      icon: tool.icon,
      value: tool.count ? String(tool.count) : choice,
      isSelected: tool.isPressed,
      hasMore: opens !== undefined || items !== undefined,
      onPress: tool.onPress ?? (items ? openItems : openDialog),
    }
  }
  const phoneItems = (): MenuItems => [...allTools().map(asItem), 'line', ...ownItems()]

  function renderTool(tool: ViewTool): ComponentChildren {
    const button = (
      <Button
        kind="quiet"
        icon={tool.icon}
        aria-pressed={tool.isPressed}
        onPress={tool.onPress}
        {...(tool.label && (tool.text || tool.count ? { 'aria-label': tool.label } : { label: tool.label }))}
      >
        {tool.text || tool.count ? (
          <>
            {tool.sign && (
              <span class="tavrik-user-view__sign">
                <Icon name={tool.sign} />
              </span>
            )}
            {tool.text && <span class={tool.icon || tool.sign ? 'ui-word' : undefined}>{tool.text}</span>}
            {tool.count ? <Count value={tool.count} /> : null}
            {tool.isChoice && <Icon name="chevron-down" />}
          </>
        ) : undefined}
      </Button>
    )
    if (tool.items)
      return (
        <MenuToggle key={tool.key} items={tool.items}>
          {button}
        </MenuToggle>
      )
    return tool.opens ? (
      <DialogToggle key={tool.key} opens={tool.opens} onResult={tool.onResult}>
        {button}
      </DialogToggle>
    ) : (
      <span key={tool.key}>{button}</span>
    )
  }

  /** The view lies in a workspace, whose menu has the dots. */
  const isBesideMenu = () => Boolean(scope.service('NavigationBarParameterService').workspace$.getValue())

  return {
    getItems: phoneItems,
    render: () => (
      <>
        {!tavrikIsOnMobilePhone && allTools().map(renderTool)}
        {(tavrikIsOnMobilePhone || ownItems().some(item => item && item !== 'line')) && (
          <MenuToggle items={tavrikIsOnMobilePhone ? phoneItems : ownItems} heading={view.name}>
            <Button
              kind="quiet"
              icon={isBesideMenu() ? 'adjustments-horizontal' : 'dots'}
              label={text('NAVIGATION.MORE')}
            />
          </MenuToggle>
        )}
      </>
    ),
  }
}

interface ViewFrameProps extends ToolsProps {
  frame: PersonalView
  /** Beside the name, such as the days that are shown. */
  tabs?: ComponentChildren
  children: ComponentChildren
}

/** A figure does not show which lists it lacks, and each member may open others. */
const viewsOfFigures: ReadonlySet<ViewType> = new Set([
  viewTypes.USER_WIDGETS,
  viewTypes.USER_GROUPED_BAR_CHART,
  viewTypes.USER_GROUPED_PIE_CHART,
])

export const ViewFrame = component<ViewFrameProps>('tavrikUserViewFrame', (props, scope) => {
  const frame = peek(props.frame$)
  const { view } = frame
  const tools = makeViewTools(scope, frame, {
    tools: () => props.tools() ?? [],
    lastTools: () => props.lastTools() ?? [],
    menu: () => props.menu() ?? [],
    hasSources: peek(props.hasSources$),
    hasFilter: peek(props.hasFilter$),
  })
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const workspace$ = scope.ComputedObservableValue(() => allWorkspacesById$.getValue()[view.workspaceId ?? Number.NaN])
  return () => (
    <main class="ui-sheet tavrik-user-view">
      <NavigationBar hasLine>
        {!tavrikIsOnMobilePhone && workspace$.getValue() && (
          <LateButton component="tavrik-workspace-members-button" attributes={{ workspace$ }} />
        )}
        {tools.render()}
      </NavigationBar>
      {props.tabs$.getValue() && (
        <TavPortal to={tavrikIsOnMobilePhone ? navigationBarRegions.tabSelection : navigationBarRegions.title}>
          {() => (
            <>
              {!tavrikIsOnMobilePhone && <h1 class="ui-bar__title ui-truncate">{view.name}</h1>}
              {props.tabs$.getValue()}
            </>
          )}
        </TavPortal>
      )}
      {view.workspaceId !== undefined && <WorkspaceViewTabs view={view} />}
      {view.workspaceId !== undefined && viewsOfFigures.has(view.type) && (
        <p class="tavrik-user-view__readers ui-meta">
          <Icon name="users" />
          <span>{text('PERSONAL_VIEWS.ONLY_OPEN_LISTS')}</span>
        </p>
      )}
      {props.children$.getValue()}
    </main>
  )
})
