/** The second line of the bar: how pages are shown and found, or what can be done to the selected ones. */
import { component, type Observable, peek, tavrikIsOnMobilePhone, text } from '#client/core'
import { Button, DialogToggle, type MenuItems, MenuToggle, SearchField } from '#client/ui'
import type { PageActions } from '../page-actions'
import type { PagesController } from './pages-controller'

interface ToolsProps {
  pages: PagesController
  actions: PageActions
  isNarrow$: Observable<boolean>
}

export const PagesTools = component<ToolsProps>('tavrikNotebookPagesTools', ({ pages$, actions$, isNarrow$ }) => {
  const pages = peek(pages$)
  const actions = peek(actions$)
  const { columns$, order$, mode$, query$, selection, canEdit$, showsDiary$ } = pages
  const sorting = (): MenuItems => [
    ...columns$.getValue().map(column => ({
      title: text(column.title),
      isSelected: column.key === order$.getValue().key,
      onPress: () => pages.orderBy(column),
    })),
    'line',
    {
      title: text('NOTEBOOK.DIARY_PAGES'),
      icon: 'calendar',
      value: text(showsDiary$.getValue() ? 'NOTEBOOK.SHOWN' : 'NOTEBOOK.HIDDEN'),
      onPress: () => showsDiary$.setValue(!peek(showsDiary$)),
    },
  ]
  const drawModes = () => (
    // biome-ignore lint/a11y/useSemanticElements: it is no group of fields
    <span class="tavrik-notebook-pages__modes" role="group" aria-label={text('LIST.VIEWS')}>
      {(['table', 'pages'] as const).map(mode => (
        <Button
          key={mode}
          kind="quiet"
          icon={mode === 'table' ? 'layout-list' : 'layout-grid'}
          label={text(mode === 'table' ? 'NOTEBOOK.AS_TABLE' : 'NOTEBOOK.AS_CARDS')}
          aria-pressed={mode$.getValue() === mode}
          onPress={() => mode$.setValue(mode)}
        />
      ))}
    </span>
  )
  return () => {
    if (selection.count() > 0) return <SelectedPages {...{ pages, actions, isNarrow$ }} />
    const { key, direction } = order$.getValue()
    const column = columns$.getValue().find(each => each.key === key)
    const isNarrow = isNarrow$.getValue()
    return (
      <>
        {!tavrikIsOnMobilePhone && drawModes()}
        <MenuToggle items={sorting}>
          <Button
            kind="quiet"
            icon={direction === 'asc' ? 'sort-ascending' : 'sort-descending'}
            aria-label={[text('NOTEBOOK.SORT'), column && text(column.title)].filter(Boolean).join(': ')}
          >
            {!isNarrow && column && text(column.title)}
          </Button>
        </MenuToggle>
        {!tavrikIsOnMobilePhone && (
          <Button kind="quiet" icon="sitemap" label={text('NOTEBOOK.GRAPH')} onPress={() => actions.showInGraph([])} />
        )}
        <span class="ui-push" />
        <span class="tavrik-notebook-pages__search">
          <SearchField value$={query$} placeholder={text('NOTEBOOK.SEARCH')} />
        </span>
        {canEdit$.getValue() && (
          <Button
            kind="primary"
            icon="plus"
            aria-label={text('NOTEBOOK.NEW_PAGE')}
            onPress={() => actions.createPage()}
          >
            {!isNarrow && text('NOTEBOOK.NEW_PAGE')}
          </Button>
        )}
      </>
    )
  }
})

const SelectedPages = component<ToolsProps>('tavrikNotebookSelectedPages', ({ pages$, actions$, isNarrow$ }) => {
  const pages = peek(pages$)
  const actions = peek(actions$)
  const { selection, canArchive$, canEdit$ } = pages
  const uuids = () => pages.selectedPages().map(({ uuid }) => uuid)
  return () => {
    const isNarrow = isNarrow$.getValue()
    return (
      <>
        <span class="ui-strong" role="status">
          {text('NOTEBOOK.SELECTED', { count: selection.count() })}
        </span>
        {canArchive$.getValue() && (
          <Button
            kind="quiet"
            icon="archive"
            label={isNarrow ? text('BUTTONS.DEPRECATE') : undefined}
            onPress={() => actions.archive(pages.selectedPages())}
          >
            {!isNarrow && text('BUTTONS.DEPRECATE')}
          </Button>
        )}
        {canEdit$.getValue() && (
          <Button
            kind="quiet"
            icon="rosette-discount-check"
            label={isNarrow ? text('NOTEBOOK.CONFIRM') : undefined}
            onPress={() => actions.confirmContent(uuids())}
          >
            {!isNarrow && text('NOTEBOOK.CONFIRM')}
          </Button>
        )}
        <Button
          kind="quiet"
          icon="sitemap"
          label={text('NOTEBOOK.SHOW_IN_GRAPH')}
          onPress={() => actions.showInGraph(uuids())}
        />
        <span class="ui-push" />
        <Button kind="quiet" icon="x" label={text('LIST.CLEAR_SELECTION')} onPress={selection.clear} />
      </>
    )
  }
})

/** Who is in the notebook, and the way to let others in. */
export const ShareButton = component('tavrikNotebookShare', (_, scope) => {
  const { selectedWorkspace$ } = scope.service('QuillbrookCurrentNotebookService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { can } = scope.service('UserAccessService')
  return () => {
    const workspace = selectedWorkspace$.getValue()
    if (!workspace || scope.service('AuthenticationService').isGuest()) return null
    const canShare = can('CREATE_WORKSPACE_ACCESS', { workspaceId: workspace.id })
    const title = text(canShare ? 'BUTTONS.SHARE' : 'MEMBERS')
    const icon = canShare ? 'share-2' : 'users'
    return (
      <DialogToggle opens={() => dialogs.createDialog('WorkspaceAccessDialog', { workspace })}>
        {tavrikIsOnMobilePhone ? (
          <Button kind="quiet" icon={icon} label={title} />
        ) : (
          <Button icon={icon}>{title}</Button>
        )}
      </DialogToggle>
    )
  }
})
