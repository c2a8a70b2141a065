/** The pages of a notebook and how they refer to each other. */
import '../notebook.css'
import './graph.css'
import { allIdOf, component, type Observable, peek, stateLink, text } from '#client/core'
import { NavigationBar } from '#client/navigation'
import { Button, Empty, Loaded, type Loading, load, ZoomContainer } from '#client/ui'
import type { List } from '#contract/lists'
import { buildGraph, layOut } from './layout'

export const NotebookGraph = component<{ initialList: List }>('tavrikNotebookGraph', ({ initialList$ }, scope) => {
  const list = peek(initialList$)
  // The services of the notebook follow what is open.
  scope.service('CollectionService').setList(list)
  const services = load(scope, () => scope.service('tavrikLazyLoad').load('tavrik.quillbrook'))
  return () => (
    <main class="ui-sheet">
      <NavigationBar hasLine title={text('NOTEBOOK.GRAPH')} />
      <Loaded of={services}>{() => <Graph list={list} />}</Loaded>
    </main>
  )
})

/** Letters after which a title is cut. */
const maxLabelLength = 28
const margin = 90
const minSize = { width: 1000, height: 640 }
const cut = (title: string) => (title.length > maxLabelLength ? `${title.slice(0, maxLabelLength - 1)}…` : title)

const Graph = component<{ list: List }>('tavrikNotebookGraphDrawing', ({ list$ }, scope) => {
  const list = peek(list$)
  const urls = scope.service('TavrikUrlService')
  const entries = scope.service('QuillbrookEntriesService')
  const { selectedWorkspace$ } = scope.service('QuillbrookCurrentNotebookService')
  const bar = scope.service('NavigationBarParameterService')
  scope.own(
    selectedWorkspace$.stream(workspace => workspace && bar.setParams({ workspace, title: () => workspace.name })),
  )

  const focused$: Observable<ReadonlySet<string>> = scope.DistinctObservableValue(
    () =>
      new Set(
        String(urls.state$.getValue().params.focusedListEntryUuids ?? '')
          .split(',')
          .filter(Boolean),
      ),
  )
  const graph$ = scope.DistinctObservableValue([entries.connectedListEntries$, entries.keys$, focused$], buildGraph)
  const places$ = scope.ComputedObservableValue([graph$], layOut)
  const state$ = scope.ComputedObservableValue(
    (): Loading<true> => entries.loading$.getValue()?.state$.getValue() ?? { at: 'loading' },
  )
  const loading = { state$, reload: () => peek(entries.loading$)?.reload(), setValue: () => {} }
  const toPages = () => void urls.goToListState({ listShortId: allIdOf(list), listName: list.name })

  function draw() {
    const graph = graph$.getValue()
    const places = places$.getValue()
    const byUuid = entries.connectedListEntriesByUuid$.getValue()
    if (!places.length)
      return (
        <Empty icon="sitemap" title={text('NOTEBOOK.EMPTY.TITLE')} text={text('NOTEBOOK.GRAPH_EMPTY')}>
          <Button onPress={toPages}>{text('NOTEBOOK.ALL_PAGES')}</Button>
        </Empty>
      )
    const placeOf = new Map(places.map(place => [place.uuid, place]))
    const xs = places.map(({ x }) => x)
    const ys = places.map(({ y }) => y)
    const left = Math.min(...xs)
    const right = Math.max(...xs)
    const top = Math.min(...ys)
    const bottom = Math.max(...ys)
    // A few pages are not drawn larger than they are.
    const width = Math.max(minSize.width, right - left + 2 * margin)
    const height = Math.max(minSize.height, bottom - top + 2 * margin)
    return (
      <ZoomContainer label={text('NOTEBOOK.GRAPH')}>
        <svg
          class="tavrik-notebook-graph"
          viewBox={`${(left + right - width) / 2} ${(top + bottom - height) / 2} ${width} ${height}`}
        >
          <title>{text('NOTEBOOK.GRAPH')}</title>
          {graph.links.map(({ from, to }) => {
            const start = placeOf.get(from)
            const end = placeOf.get(to)
            return start && end && <line key={`${from} ${to}`} x1={start.x} y1={start.y} x2={end.x} y2={end.y} />
          })}
          {graph.pages.map(({ uuid, degree }) => {
            const place = placeOf.get(uuid)
            const entry = byUuid.get(uuid)
            if (!place || !entry) return null
            const title = entries.plainTextOf(entry) || text('UNTITLED_PAGE')
            const target = urls.getEntryState({
              listShortId: allIdOf(list),
              listName: list.name,
              entryAllId: allIdOf(entry),
              entryName: title,
            })
            const { href, onClick } = stateLink(scope, target)
            return (
              <a
                key={uuid}
                href={href}
                class={focused$.getValue().has(uuid) ? 'tavrik-notebook-graph__page--focused' : undefined}
                onClick={onClick as never}
              >
                <title>{title}</title>
                <circle cx={place.x} cy={place.y} r={5 + Math.min(9, Math.sqrt(degree) * 2)} />
                <text x={place.x} y={place.y + 26}>
                  {cut(title)}
                </text>
              </a>
            )
          })}
        </svg>
      </ZoomContainer>
    )
  }
  return () => (
    <div class="tavrik-notebook-graph__frame">
      <div class="tavrik-notebook-graph__tools">
        <Button kind="quiet" icon="notebook" onPress={toPages}>
          {text('NOTEBOOK.ALL_PAGES')}
        </Button>
        {focused$.getValue().size > 0 && (
          <Button
            kind="quiet"
            icon="sitemap"
            onPress={() => void urls.goToState({ name: 'outlineGraph', params: { focusedListEntryUuids: null } })}
          >
            {text('NOTEBOOK.WHOLE_GRAPH')}
          </Button>
        )}
        {graph$.getValue().leftOut > 0 && (
          <span class="ui-muted">{text('NOTEBOOK.GRAPH_LEFT_OUT', { count: graph$.getValue().leftOut })}</span>
        )}
      </div>
      <Loaded of={loading}>{draw}</Loaded>
    </div>
  )
})
