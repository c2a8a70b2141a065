import './graph.css'
import { throttle } from 'es-toolkit'
import { component, type Observable, ObservableValue, peek, text } from '#client/core'
import type { ListViewProps } from '#client/lists'
import { Button, Icon, Loaded, load, type MenuItems, MenuToggle } from '#client/ui'
import type { GraphPoint } from '#contract/graph'
import { aggegrateModi } from '#shared/formats/aggregations'
import type { ChartData } from '../chart/chart-data'
import { WidgetChart } from '../chart/widget-chart'
import { createEntriesInDialog } from '../hosts/new-entries'
import {
  aggregations,
  findXFields,
  findYFields,
  type GraphSettings,
  graphTypes,
  intervals,
  isTimeField,
  readGraphSettings,
} from './settings'

const count = { identifier: 'COUNT', color: '#0bb7ff' }
/** More are no picture. */
const maxPoints = 5000

/** Numbers of a list over time, or by categories or people. */
export const GraphView = component<ListViewProps>('tavrikGraphView', ({ context$ }, scope) => {
  const context = peek(context$)
  const { list$, listElements$, filterTree$, view, commands } = context
  const http = scope.service('HttpService')
  const store = scope.service('TavrikStore')
  const formats = scope.service('FormatService')
  const settings$ = view.settings$ as Observable<GraphSettings>
  const isUntouched$ = ObservableValue(true)
  const graph$ = scope.DistinctObservableValue(() =>
    readGraphSettings(settings$.getValue(), listElements$.getValue(), isUntouched$.getValue()),
  )
  const hasCount$ = ObservableValue(false)
  const save = (settings: GraphSettings) => {
    view.extendSettings(settings as Record<string, unknown>)
    void view.save()
  }
  const listId = peek(list$).id
  createEntriesInDialog(scope, context, { openCreatedEntry: true })

  const loading = load(scope, [graph$, filterTree$, hasCount$], async ({ x, series, interval }, filter, hasCount) => {
    if (x?.id === undefined || (!series.length && !hasCount)) return null
    const graphParameters = {
      xAxisElementParams: [{ elementId: x.id, aggregateInterval: interval.value }],
      yAxisElementParams: [
        ...series.map(({ element, aggregation, identifier }) => ({
          elementId: element.id,
          aggregateModus: aggregation.value,
          identifier,
        })),
        ...(hasCount ? [{ elementId: 'COUNT' as const, identifier: count.identifier }] : []),
      ],
    }
    const answer = await http.ask(
      'POST lists/:listAllId/entries/filter/graph',
      { filter, graphParameters },
      { listAllId: listId },
    )
    commands.setCounts(answer)
    return answer.graphData
  })
  const reloadSoon = throttle(loading.reload, 500)
  scope.own(reloadSoon.cancel)
  scope.own(store.entries({ listId }).subscribe(reloadSoon))

  /** Entries without a group say something only where they hold something. */
  const isWorthShowing = ({ date, groupName, ...amounts }: GraphPoint) =>
    date !== undefined || Boolean(groupName) || Object.values(amounts).some(Number)
  const nameOf = ({ date, groupName }: GraphPoint) =>
    date === undefined ? groupName || text('GRAPH.NONE') : formats.formatDate(date)
  function toChart(points: readonly GraphPoint[]): ChartData {
    const { series } = peek(graph$)
    const all = [
      ...series.map(({ identifier, element, aggregation, color }) => ({
        identifier,
        color,
        label: `${text(aggregation.translateId)} ${element.name}`,
        field: element,
        // An average of nothing is not 0.
        none: aggregation.value === aggegrateModi.SUM ? 0 : null,
      })),
      ...(peek(hasCount$) ? [{ ...count, label: text('GRAPH.COUNT'), field: undefined, none: 0 }] : []),
    ]
    return {
      parts: points.map((point, index) => ({ value: index, label: nameOf(point), color: all[0]?.color ?? '' })),
      layers: all.map(({ identifier, label, color }) => ({ value: identifier, label, color })),
      fields: all.map(({ field }) => field),
      amounts: all.map(({ identifier, none }) =>
        points.map(point => (point[identifier] == null ? none : Number(point[identifier]))),
      ),
    }
  }

  const xItems = (): MenuItems =>
    findXFields(listElements$.getValue()).map(element => ({
      title: element.name,
      isSelected: element.uuid === graph$.getValue().x?.uuid,
      onPress: () => save({ x: element.shortId }),
    }))
  const addItems = (): MenuItems => [
    ...findYFields(listElements$.getValue()).map(element => ({
      title: element.name,
      onPress: () => save({ y: [...peek(graph$).y, element.shortId as string] }),
    })),
    {
      title: text('GRAPH.COUNT'),
      isSelected: hasCount$.getValue(),
      onPress: () => hasCount$.setValue(!peek(hasCount$)),
    },
  ]
  const seriesItems = (place: number) => (): MenuItems => {
    const { y, series } = graph$.getValue()
    const names = y.map((_, at) => series.find(each => each.place === at)?.aggregation.name ?? 'sum')
    return [
      ...aggregations.map(({ name, translateId }) => ({
        title: text(translateId),
        isSelected: names[place] === name,
        onPress: () => save({ y, aggregations: names.with(place, name) }),
      })),
      'line',
      {
        title: text('GRAPH.REMOVE'),
        icon: 'x' as const,
        onPress() {
          isUntouched$.setValue(false)
          save({ y: y.filter((_, at) => at !== place), aggregations: names.filter((_, at) => at !== place) })
        },
      },
    ]
  }
  const optionItems =
    (
      options: readonly { name: string; translateId: (typeof intervals)[number]['translateId'] }[],
      key: 'interval' | 'type',
    ) =>
    (): MenuItems =>
      options.map(({ name, translateId }) => ({
        title: text(translateId),
        isSelected: graph$.getValue()[key].name === name,
        onPress: () => save({ [key]: name }),
      }))

  return () => {
    const { x, series, interval, type } = graph$.getValue()
    const choice = (label: string, items: () => MenuItems) => (
      <MenuToggle items={items}>
        <Button kind="quiet">
          {label}
          <Icon name="chevron-down" />
        </Button>
      </MenuToggle>
    )
    return (
      <div class="tavrik-graph-view">
        <div class="tavrik-graph-view__tools ui-bar">
          {choice(x?.name ?? text('GRAPH.CHOOSE_X'), xItems)}
          {x && isTimeField(x) && choice(text(interval.translateId), optionItems(intervals, 'interval'))}
          <span class="ui-push" />
          {series.map(({ place, element, aggregation, color }) => (
            <MenuToggle key={place} items={seriesItems(place)} heading={element.name}>
              <Button kind="quiet">
                <i class="tavrik-widget-chart__dot" style={{ background: color }} />
                {`${text(aggregation.translateId)} ${element.name}`}
              </Button>
            </MenuToggle>
          ))}
          <MenuToggle items={addItems} heading={text('GRAPH.ADD')}>
            <Button kind="quiet" icon="plus" label={text('GRAPH.ADD')} />
          </MenuToggle>
          {choice(text(type.translateId), optionItems(graphTypes, 'type'))}
        </div>
        <Loaded
          of={loading}
          empty={
            <p class="tavrik-graph-view__note">
              {text(series.length || hasCount$.getValue() ? 'GRAPH.EMPTY' : 'GRAPH.CHOOSE_Y')}
            </p>
          }
        >
          {all => {
            const points = all?.filter(isWorthShowing)
            return points && points.length > maxPoints ? (
              <p class="tavrik-graph-view__note">{text('GRAPH.TOO_LARGE')}</p>
            ) : (
              <WidgetChart
                title={view.name}
                data={toChart(points ?? [])}
                type={type.value === 'bar' ? 'bar' : 'line'}
                isFilled={type.value === 'area'}
                hasLegend
                yLabel={null}
                isPicture
              />
            )
          }}
        </Loaded>
      </div>
    )
  }
})
