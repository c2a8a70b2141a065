import { component, ObservableValue, peek, text } from '#client/core'
import { Button, Empty, Loaded, mapResult, Notice, openUnderNotice, type PartialResult, Skeleton } from '#client/ui'
import type { GroupSource } from '#contract/entry-groups'
import { getEntryTranslateType } from '#shared/apps/app-rules'
import type { WidgetProps } from '../framework/widgets'
import { followGroups } from '../reading/follow-groups'
import { readLists, readWidgetFilter, showEntriesOf } from '../reading/widget-filter'
import { type ChartData, groupingsFor, groupingsOfTotals, listsWith, makeChartData } from './chart-data'
import { openChartKind, readChartSettings } from './chart-kind'
import { hasSlices } from './chart-types'
import { fetchDrawing, WidgetChart } from './widget-chart'

/** Bars, a line or slices: how many entries of each kind there are, or the sum of what they hold. */
export const ChartWidget = component<WidgetProps>('tavrikChartWidget', (props, scope) => {
  const { widget$, sourceLists$ } = props
  const dashboard = peek(props.dashboard$)
  const kind = openChartKind(scope, dashboard)
  const settings$ = scope.ComputedObservableValue(() => readChartSettings(kind, widget$.getValue().settings))
  const axes$ = scope.ComputedObservableValue(() => {
    const { first, second } = settings$.getValue()
    return first ? [first, ...(second ? [second] : [])] : []
  })

  const sourcesBy = (getGroupings: typeof groupingsFor) =>
    scope.ComputedObservableValue((): PartialResult<readonly GroupSource[]> | null => {
      const lists = readLists(dashboard, sourceLists$.getValue())
      if (!lists || !kind.axes$.getValue()) return null
      const { filter, measure } = settings$.getValue()
      const filterFor = readWidgetFilter(scope, dashboard, filter)
      const axes = axes$.getValue()
      return mapResult(lists, lists =>
        lists.flatMap(({ list, listId, elements }) => {
          const groupings = axes.length ? getGroupings(axes, list, elements) : undefined
          return groupings
            ? { listId, filter: filterFor(list, elements), ...groupings, sumOf: measure.find?.(elements)?.id ?? null }
            : []
        }),
      )
    })
  const counted = followGroups(scope, sourcesBy(groupingsFor))
  const totals = followGroups(scope, sourcesBy(groupingsOfTotals))
  // On the way while the figures are counted.
  fetchDrawing().catch(() => {})
  let shown: ChartData | null | undefined
  /** What is shown stays until the next answer is there. Undefined before the first one. */
  const data$ = scope.ComputedObservableValue(() => {
    const answer = counted.answer$.getValue()
    const wholes = totals.answer$.getValue()
    const fields = openUnderNotice(dashboard.fields$.getValue())
    if (!answer || !wholes || !fields) return shown
    const { measure } = settings$.getValue()
    const data = makeChartData({
      axes: axes$.getValue(),
      lists: sourceLists$.getValue(),
      fields,
      groups: answer.groups,
      wholes: wholes.groups,
      measure: measure.find ? 'sum' : 'count',
    })
    shown = data && { ...data, fields: data.amounts.map(() => measure.field) }
    return shown
  })

  function press(part: number, layer: number): void {
    if (!peek(counted.answer$)) return
    const data = peek(data$)
    const axes = peek(axes$)
    const fields = openUnderNotice(peek(dashboard.fields$))
    const values = [data?.parts[part]?.value, data?.layers[layer]?.value].slice(0, axes.length)
    if (!data || !fields || values.includes(undefined)) return
    const meant = values as NonNullable<ChartData['parts'][number]['value']>[]
    const terms = axes.flatMap((axis, level) => axis.terms(meant[level] ?? null))
    showEntriesOf(
      dashboard,
      peek(settings$).filter,
      terms.length ? { AND: { TERMS: terms } } : null,
      listsWith(axes, meant, peek(sourceLists$), fields),
    )
  }

  const savePicture$ = ObservableValue<(() => void) | null>(null)
  const yLabel$ = scope.ComputedObservableValue(() => {
    const { type, measure } = settings$.getValue()
    // The title may say it already.
    if (hasSlices(type) || measure.name === widget$.getValue().title) return null
    const [list] = dashboard.scope === 'listView' ? dashboard.lists$.getValue() : []
    const entryType = list ? getEntryTranslateType(list.resourceType) : 'task'
    return measure.find ? measure.name : text('ENTRIES_COUNT_LABEL', { entryType })
  })
  return () => {
    const { first, type, hasLegend, lacksMeasure } = settings$.getValue()
    const axes = kind.axes$.getValue()
    if (axes && !first) {
      // Whoever can't change the chart has no settings to be sent to.
      if (!dashboard.canEdit$.getValue()) return <Empty icon="lock" title={text('WIDGETS.CHART.FIELD_NOT_SHARED')} />
      const reason = text(axes.length ? 'WIDGETS.CHART.CHOOSE_FIELD' : 'WIDGETS.CHART.NO_AXES')
      return <Empty icon="chart-bar" title={text('WIDGETS.CHART.NO_FIELD')} text={reason} />
    }
    const savePicture = savePicture$.getValue()
    const data = data$.getValue()
    return (
      <Loaded of={totals.state$.getValue().at === 'failed' ? totals : counted}>
        {() =>
          data === undefined ? (
            <Skeleton height="100%" />
          ) : (
            <>
              {lacksMeasure && data && <Notice>{text('WIDGETS.CHART.MEASURE_GONE')}</Notice>}
              <WidgetChart
                title={widget$.getValue().title}
                yLabel={yLabel$.getValue()}
                onPress={press}
                {...{ data, type, hasLegend, savePicture$ }}
              />
              {savePicture && data && (
                <Button
                  kind="quiet"
                  size="s"
                  icon="download"
                  class="tavrik-widget__corner"
                  label={text('WIDGETS.CHART.SAVE')}
                  onPress={savePicture}
                />
              )}
            </>
          )
        }
      </Loaded>
    )
  }
})
