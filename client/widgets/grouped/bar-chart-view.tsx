/*
 * Draws grouped tasks as nested rows, each with a bar that is divided by colour, and offers the
 * same tree as a CSV file. The groups come from `openGroupedChart`, which follows the settings,
 * lists and filter of the opened view. On drawing, the colours, the largest top group and the
 * widest amount text are worked out once from the tree and handed down to every row, so that bars
 * can be compared across levels. Pressing a name or a segment goes back to the chart, which shows
 * the entries behind it.
 */
import '../chart/chart.css'
import './grouped.css'
import { component, joinNames, peek, text } from '#client/core'
import { openPersonalView, type PersonalViewProps, ViewFrame } from '#client/personal-views'
import {
  Avatar,
  Button,
  Empty,
  Icon,
  MissingLists,
  ResourceIcon,
  ScrollPane,
  SkeletonRows,
  writeNumber,
} from '#client/ui'
import { withoutBinaryRest } from '#shared/text/numbers'
import { downloadCSV, exportGroupedBarChartAsCSV } from './export-csv'
import type { GroupTree, TreeGroup } from './group-tree'
import { openGroupedChart } from './grouped-chart'

/**
 * Each group comes before the ones inside it, at any depth.
 */
const listAll = (groups: readonly TreeGroup[]): TreeGroup[] =>
  groups.flatMap(group => [group, ...listAll(group.groups)])

/** In figures. Letters such as Japanese ones are as wide as two. */
const widthOf = (line: string) => line.length + (line.match(/[\u1100-\uffdc]/g)?.length ?? 0)

/** Tasks of many lists in groups, each a bar whose parts have the colours of another choice. */
export const UserGroupedBarChartView = component<PersonalViewProps>(
  'tavrikUserGroupedBarChartView',
  ({ initialView$ }, scope) => {
    // The frame has to be there first, as the chart reads its settings, lists and filter. `true`
    // asks for colours as well.
    const frame = openPersonalView(scope, peek(initialView$))
    const chart = openGroupedChart(scope, frame, true)
    const { tree$, measure$, chosen$, showGroup } = chart
    const formats = scope.service('FormatService')
    const write = formats.formatDecimalNumber
    // Hours are rounded to two places before they are written: 2.346 becomes 234.6, then 235, then
    // 2.35.
    const describe = ({ count, hours }: { count: number; hours: number }) =>
      text('WIDGETS.GROUPED.AMOUNTS', { count, hours: write(Math.round(hours * 100) / 100) })

    // Takes the tree, axes and measure as they are at the moment of the press. While no tree has
    // arrived, it does nothing.
    function exportAsCSV(): void {
      const tree = peek(tree$)
      if (!tree) return
      // Without marks between the thousands, as spreadsheets reckon with numbers.
      const { decimalFormat } = scope.service('AuthenticationService').getUserSettings()
      const writeCell = (number: number) => writeNumber(withoutBinaryRest(number), decimalFormat)
      const table = exportGroupedBarChartAsCSV({ tree, axes: peek(chosen$), measure: peek(measure$) }, writeCell)
      void downloadCSV(scope.service('TavrikFileService'), table)
    }

    /** A value has one place and one colour in all bars, as in the legend. */
    const readColors = ({ colors, colorAxis }: GroupTree) =>
      [...colors.keys()].map((value, index) => ({
        value,
        name: colorAxis?.label(value),
        color: colorAxis?.color(value, index),
      }))
    type Colors = ReturnType<typeof readColors>

    // Goes through all colours of the chart and not just those of the group, which keeps the
    // segments of every bar in the order of the legend. Widths are shares of `whole`: if that is
    // 8, a group with 3 and 1 gets segments of 37.5% and 12.5%, so its bar fills half of the row.
    function drawBar({ colors, path }: TreeGroup, whole: number, all: Colors) {
      return all.map(({ value, name, color }) => {
        const amounts = colors.get(value) ?? { count: 0, hours: 0 }
        // Without the check, a `whole` of 0, as when no task has hours, would divide by zero. A
        // share of 0 draws no segment.
        const share = whole > 0 ? (amounts[measure$.getValue()] / whole) * 100 : 0
        return (
          share > 0 && (
            <button
              key={String(value)}
              type="button"
              class="tavrik-grouped__segment"
              style={{ width: `${share}%`, background: color }}
              title={`${name}\n${describe(amounts)}`}
              aria-label={joinNames([name, describe(amounts)])}
              onClick={() => showGroup(path, value)}
            />
          )
        )
      })
    }
    // The sign belongs to the last value of the path, which is the group's own. After lists and
    // persons are dealt with, what remains is an icon with a colour.
    function drawSign({ axis, path }: TreeGroup) {
      const sign = axis.sign?.(path.at(-1) ?? null)
      if (!sign) return null
      if ('list' in sign) return <ResourceIcon resource={sign.list} resourceType="list" size="bare" />
      if ('person' in sign) return <Avatar {...sign.person} isDecoration />
      return (
        <span style={{ color: sign.color }}>
          <Icon name={sign.icon} />
        </span>
      )
    }
    // Calls itself for inner groups with the same `whole` and colours. The key is the full path,
    // since the same value can occur below several parents.
    const drawGroup = (group: TreeGroup, whole: number, colors: Colors) => (
      <li key={JSON.stringify(group.path)}>
        <div class="tavrik-grouped__row" style={{ '--ui-level': group.path.length - 1 }}>
          <button type="button" class="tavrik-grouped__name" onClick={() => showGroup(group.path)}>
            {drawSign(group)}
            <span class="ui-truncate" dir="auto">
              {group.name}
            </span>
          </button>
          <span class="tavrik-grouped__bar">{drawBar(group, whole, colors)}</span>
          <span class="ui-muted ui-number">{describe(group)}</span>
        </div>
        {group.groups.length > 0 && <ul>{group.groups.map(inner => drawGroup(inner, whole, colors))}</ul>}
      </li>
    )
    const drawLegend = (colors: Colors) => (
      <ul class="tavrik-widget-chart__legend tavrik-grouped__legend">
        {colors.map(({ value, name, color }) => (
          <li key={String(value)} class="ui-meta">
            <i class="tavrik-widget-chart__dot" style={{ background: color }} />
            <span dir="auto">{name}</span>
          </li>
        ))}
      </ul>
    )

    // The order of the cases matters: a failure hides even a tree that was shown before, a missing
    // tree means still loading, and just then is a count of 0 taken as no data.
    return () => {
      const tree = tree$.getValue()
      const gaps = chart.gaps$.getValue()
      const colors = tree ? readColors(tree) : []
      // Looks at the top groups alone, by the chosen measure. The leading 0 matters when there are
      // none, as `Math.max()` of nothing is -Infinity.
      const whole = Math.max(0, ...(tree?.groups ?? []).map(group => group[measure$.getValue()]))
      // The widest amount text of all levels, used below as a width in `ch`: "3 tasks · 2h" makes
      // 12.
      const longest = Math.max(0, ...(tree ? listAll(tree.groups) : []).map(group => widthOf(describe(group))))
      return (
        <ViewFrame
          frame={frame}
          tools={chart.tools}
          menu={() => [{ title: text('WIDGETS.GROUPED.EXPORT'), icon: 'file-type-csv', onPress: exportAsCSV }]}
        >
          <ScrollPane axis="y" class="tavrik-grouped ui-scroll" isPrimary={`grouped-${frame.view.uuid}`}>
            {gaps && <MissingLists of={gaps} />}
            {chart.error$.getValue() ? (
              <Empty icon="refresh-alert" title={text('WIDGETS.FAILED')}>
                <Button onPress={chart.retry}>{text('UI.LOADED.TRY_AGAIN')}</Button>
              </Empty>
            ) : !tree ? (
              <SkeletonRows />
            ) : tree.count === 0 ? (
              <Empty icon="chart-bar-off" title={text('WIDGETS.CHART.NO_DATA')} />
            ) : (
              <>
                {drawLegend(colors)}
                <ul style={{ '--grouped-amounts': `${longest}ch` }}>
                  {tree.groups.map(group => drawGroup(group, whole, colors))}
                </ul>
              </>
            )}
          </ScrollPane>
        </ViewFrame>
      )
    }
  },
)
