import { allIdOf, carryOut, component, directive, ObservableValue, peek, text } from '#client/core'
import type { ListViewContext } from '#client/lists'
import { Button, Empty, Loaded, type Loading, SkeletonRows } from '#client/ui'
import { followReferences } from './follow-references'
import { DockedEntries } from './page/docked-entries'
import { PageScreen } from './page/page-screen'
import { makePageActions } from './page-actions'
import { PagesScreen } from './pages/pages-screen'

export const NotebookScreen = component<{ context: ListViewContext }>('tavrikNotebookScreen', ({ context$ }, scope) => {
  const context = peek(context$)
  const { commands } = context
  const urls = scope.service('TavrikUrlService')
  const entries = scope.service('QuillbrookEntriesService')
  const docked = scope.service('QuillbrookDockedSidebarService')
  const { selectedWorkspace$ } = scope.service('QuillbrookCurrentNotebookService')
  const actions = makePageActions(scope, context)

  // The bar names the notebook: nobody has to know of the list in it.
  const bar = scope.service('NavigationBarParameterService')
  scope.own(
    selectedWorkspace$.stream(workspace => {
      if (workspace) bar.updateParams({ selectedList: undefined, workspace, title: () => workspace.name })
    }),
  )

  const openId$ = scope.DistinctObservableValue(() => {
    const { name, params } = urls.state$.getValue()
    return name === urls.getEntryStateName() ? ((params.entryAllId as string | undefined) ?? null) : null
  })
  const openUuid$ = scope.DistinctObservableValue(() => {
    const id = openId$.getValue()
    if (id === null) return null
    const byUuid = entries.connectedListEntriesByUuid$.getValue()
    if (byUuid.has(id)) return id
    for (const entry of byUuid.values()) if (allIdOf(entry) === id) return entry.uuid
    return undefined
  })
  scope.own(
    entries.pages$.stream(pages => {
      commands.setVisibleEntries(pages)
      commands.setCounts({ total: pages.length, filteredTotal: pages.length })
    }),
  )
  scope.service('TavrikTitleService').setTitle(() => {
    const entry = entries.connectedListEntriesByUuid$.getValue().get(openUuid$.getValue() ?? '')
    return [entry && entries.plainTextOf(entry), selectedWorkspace$.getValue()?.name].filter(Boolean).join(' · ')
  })
  commands.onCreateEntry(() => carryOut(actions.createPage()))

  const state$ = scope.ComputedObservableValue(
    (): Loading<true> => entries.loading$.getValue()?.state$.getValue() ?? { at: 'loading' },
  )
  const loading = { state$, reload: () => peek(entries.loading$)?.reload(), setValue: () => {} }
  /** The last one stays in sight until the next one is found. */
  const root$ = ObservableValue('')
  scope.own(openUuid$.stream(uuid => uuid && root$.setValue(uuid)))
  const follows = directive(followReferences(scope))

  const drawOpen = () => {
    const uuid = openUuid$.getValue()
    if (uuid === null) return <PagesScreen context={context} actions={actions} />
    if (uuid) return <PageScreen key={uuid} rootEntryUuid$={root$} actions={actions} context={context} />
    return (
      <Empty icon="ghost" title={text('NOTEBOOK.GONE.TITLE')} text={text('NOTEBOOK.GONE.TEXT')}>
        <Button onPress={() => void urls.goToViewState()}>{text('NOTEBOOK.ALL_PAGES')}</Button>
      </Empty>
    )
  }
  return () => (
    <div class="tavrik-notebook" ref={follows}>
      <Loaded of={loading} skeleton={<SkeletonRows />}>
        {() => (
          <>
            {drawOpen()}
            {docked.entryUuids$.getValue().length > 0 && <DockedEntries onOpen={entry => void actions.open(entry)} />}
          </>
        )}
      </Loaded>
    </div>
  )
})
