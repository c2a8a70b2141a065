import '../chart/chart.css'
import './grouped.css'
import { component, joinNames, ObservableValue, peek, text } from '#client/core'
import { openPersonalView, type PersonalViewProps, ViewFrame } from '#client/personal-views'
import { Button, Empty, MissingLists, SkeletonRows } from '#client/ui'
import type { Amounts, TreeGroup } from './group-tree'
import { openGroupedChart } from './grouped-chart'
import { layOutSunburst, sunburstColor, sunburstRadius } from './sunburst'

/** Tasks of many lists as rings of groups around their sum. */
export const UserGroupedPieChartView = component<PersonalViewProps>(
  'tavrikUserGroupedPieChartView',
  ({ initialView$ }, scope) => {
    const frame = openPersonalView(scope, peek(initialView$))
    const chart = openGroupedChart(scope, frame, false)
    const { tree$, measure$, showGroup } = chart
    const write = scope.service('FormatService').formatDecimalNumber
    const hovered$ = ObservableValue<TreeGroup | null>(null)
    const selected$ = ObservableValue<readonly unknown[]>([])
    const arcs$ = scope.ComputedObservableValue(() =>
      layOutSunburst(tree$.getValue()?.groups ?? [], measure$.getValue()),
    )
    /** The axes are made anew whenever lists or fields are; the chosen group stays as long as they mean the same. */
    const levels$ = scope.DistinctObservableValue(() => chart.chosen$.getValue().map(({ key }) => key))
    scope.own(levels$.onChange(() => selected$.setValue([])))

    function select({ path }: TreeGroup): void {
      const isSame = JSON.stringify(peek(selected$)) === JSON.stringify(path)
      selected$.setValue(isSame ? [] : path)
      if (!isSame) showGroup(path)
    }
    const describe = ({ count, hours }: Amounts) => {
      const texts = [text('WIDGETS.GROUPED.TASKS', { count }), `${write(hours)}h`] as const
      return measure$.getValue() === 'count' ? texts : texts.toReversed()
    }
    const isOnPath = ({ path }: Pick<TreeGroup, 'path'>, highlighted: readonly unknown[]) =>
      path.length <= highlighted.length && path.every((value, level) => value === highlighted[level])

    function drawChart() {
      const tree = tree$.getValue()
      const arcs = arcs$.getValue()
      const chosen = selected$.getValue()
      // A filter can take it away.
      const selected = arcs.some(({ group }) => isOnPath(group, chosen)) ? chosen : []
      const highlighted = selected.length ? selected : (hovered$.getValue()?.path ?? [])
      const shown = arcs.find(({ group }) => JSON.stringify(group.path) === JSON.stringify(highlighted))?.group
      const [title, subtitle] = describe(shown ?? tree ?? { count: 0, hours: 0 })
      const side = sunburstRadius * 2
      return (
        <svg
          class="tavrik-sunburst"
          viewBox={`${-sunburstRadius} ${-sunburstRadius} ${side} ${side}`}
          aria-label={frame.view.name}
          onPointerLeave={() => hovered$.setValue(null)}
        >
          {arcs.map(({ group, color, path }) => (
            <path
              key={JSON.stringify(group.path)}
              d={path}
              fill={color}
              opacity={!highlighted.length || isOnPath(group, highlighted) ? 1 : 0.5}
            />
          ))}
          {arcs.map(({ group, hoverPath }) => (
            // biome-ignore lint/a11y/useSemanticElements: an arc can't be a button
            <path
              key={JSON.stringify(group.path)}
              d={hoverPath}
              fill="transparent"
              role="button"
              tabIndex={0}
              aria-label={joinNames([group.name, ...describe(group)])}
              onPointerEnter={() => hovered$.setValue(group)}
              onFocus={() => hovered$.setValue(group)}
              onClick={() => select(group)}
              onKeyDown={event => {
                if (event.key !== 'Enter' && event.key !== ' ') return
                event.preventDefault()
                select(group)
              }}
            />
          ))}
          <text class="tavrik-sunburst__name" y="-36">
            {shown?.name}
          </text>
          <text class="tavrik-sunburst__title">{title}</text>
          <text class="tavrik-sunburst__subtitle" y="28">
            {subtitle}
          </text>
        </svg>
      )
    }
    /** The groups of the first level, and those inside of the selected ones. */
    function drawLevels() {
      const selected = selected$.getValue()
      const levels: (readonly TreeGroup[])[] = []
      for (let groups = tree$.getValue()?.groups; groups?.length; ) {
        levels.push(groups)
        groups = groups.find(({ path }) => isOnPath({ path }, selected))?.groups
      }
      return levels.map((groups, level) => (
        <ul key={level} aria-label={groups[0]?.axis.name}>
          {groups.map(group => (
            <li key={JSON.stringify(group.path)}>
              <button
                type="button"
                class="tavrik-sunburst__group"
                aria-pressed={isOnPath(group, selected)}
                onPointerEnter={() => hovered$.setValue(group)}
                onPointerLeave={() => hovered$.setValue(null)}
                onClick={() => select(group)}
              >
                <i class="tavrik-widget-chart__dot" style={{ background: sunburstColor(group, groups) }} />
                <span class="ui-truncate" dir="auto">
                  {group.name}
                </span>
                <span class="ui-push ui-muted ui-number">{write(group[measure$.getValue()])}</span>
              </button>
            </li>
          ))}
        </ul>
      ))
    }
    const drawMissing = () => {
      const gaps = chart.gaps$.getValue()
      return gaps && <MissingLists of={gaps} />
    }
    return () => (
      <ViewFrame frame={frame} tools={chart.tools}>
        {drawMissing()}
        <div class="tavrik-grouped tavrik-grouped--pie">
          {chart.error$.getValue() ? (
            <Empty icon="refresh-alert" title={text('WIDGETS.FAILED')}>
              <Button onPress={chart.retry}>{text('UI.LOADED.TRY_AGAIN')}</Button>
            </Empty>
          ) : tree$.getValue() === null ? (
            <SkeletonRows />
          ) : tree$.getValue()?.count === 0 ? (
            <Empty icon="chart-donut" title={text('WIDGETS.CHART.NO_DATA')} />
          ) : (
            <>
              {drawChart()}
              <div class="tavrik-sunburst__levels ui-scroll">{drawLevels()}</div>
            </>
          )}
        </div>
      </ViewFrame>
    )
  },
)
