/** Draws one chart: in the colours of the theme, with its legend, and with every part within reach of the keyboard. */
import './chart.css'
import {
  component,
  directive,
  joinNames,
  noteLoading,
  type Observable,
  type ObservableValue,
  peek,
  text,
  writeWithName,
} from '#client/core'
import { Empty } from '#client/ui'
import { getLocaleForDecimalFormat } from '#shared/formats/numbers'
import { getFormattedNumberText } from '#shared/text/numbers'
import { type ChartData, totalOf } from './chart-data'
import { type ChartTypeKey, hasSlices } from './chart-types'

type DrawnChart = ReturnType<typeof import('./drawing')['drawChart']>

export const fetchDrawing = () => import('./drawing')

interface WidgetChartProps {
  title: string
  data: ChartData | null
  type: ChartTypeKey
  hasLegend: boolean
  yLabel: string | null
  isFilled?: boolean
  /** Its parts lead nowhere. */
  isPicture?: boolean
  /** The indexes of what was pressed. */
  onPress?: (part: number, layer: number) => void
  /** Gets what saves the chart as a picture, while there is one. */
  savePicture$?: ObservableValue<(() => void) | null>
}

export const WidgetChart = component<WidgetChartProps>('tavrikWidgetChart', (props, scope) => {
  const { data$, type$, yLabel$, isFilled$, hasLegend$, title$, isPicture$, onPress } = props
  const hasSaver = peek(props.savePicture$) !== undefined
  const savePicture$ = props.savePicture$ as ObservableValue<(() => void) | null>
  const backgrounds = scope.service('BackgroundsService')
  const { formatDecimalNumber } = scope.service('FormatService')
  const users = scope.service('AuthenticationService')
  const { userPrefersReducedMotion } = scope.service('TavrikGlobalEventService')
  const shown$: Observable<ChartData | null> = scope.DistinctObservableValue([data$], data => data)

  const write = (number: number, layer: number): string => {
    const listElement = shown$.getValue()?.fields?.[layer]
    if (!listElement) return formatDecimalNumber(number)
    return getFormattedNumberText({ number, listElement, decimalFormat: users.getUserSettings().decimalFormat })
  }

  /** The parts of a ring, or the layers of bars and lines, with their figures. */
  const getLegend = (data: ChartData) => {
    if (!hasSlices(type$.getValue()))
      return data.layers.map((layer, index) => ({ ...layer, figure: write(totalOf(data, index), index) }))
    if (!hasLegend$.getValue()) return []
    return data.parts.map((part, index) => ({ ...part, figure: write(data.amounts[0]?.[index] ?? 0, 0) }))
  }
  async function savePicture(canvas: HTMLCanvasElement, chart: DrawnChart | undefined): Promise<void> {
    const data = peek(shown$)
    if (!data || !chart) return
    const { drawPicture } = await import('./picture')
    const legend = getLegend(data).map(each => ({ ...each, label: writeWithName(each.label, each.figure) }))
    const picture = chart.inPrint(() => drawPicture(canvas, peek(title$), legend))
    picture.toBlob(
      blob => blob && void scope.service('TavrikFileService').downloadBlob({ blob, filename: `${peek(title$)}.png` }),
      'image/png',
      1,
    )
  }

  const draws = directive((canvas: HTMLCanvasElement) => {
    const life = scope.child('chart')
    let drawn: DrawnChart | undefined
    const fetching = life.child('fetching')
    noteLoading(fetching)
    const drawing = fetchDrawing().finally(() => fetching.end())
    void drawing.then(({ drawChart, lookOf }) => {
      if (life.isEnded) return
      life.createEffect(() => {
        backgrounds.isActiveBackgroundDark()
        const data = shown$.getValue()
        if (!data) return
        const drawing = {
          data,
          type: type$.getValue(),
          yLabel: yLabel$.getValue(),
          isFilled: isFilled$.getValue(),
          isStill: userPrefersReducedMotion(),
          onPress,
          write,
          look: lookOf(canvas),
          locale: getLocaleForDecimalFormat(users.getUserSettings().decimalFormat),
        }
        if (drawn) drawn.update(drawing)
        else drawn = drawChart(canvas, drawing)
      })
    })
    if (hasSaver) savePicture$.setValue(() => void savePicture(canvas, drawn))
    return () => {
      life.end()
      drawn?.destroy()
      if (hasSaver) savePicture$.setValue(null)
    }
  })

  const isEmpty = (data: ChartData | null): data is null =>
    !data?.parts.length || data.amounts.every(amounts => amounts.every(amount => !amount))
  return () => {
    const data = shown$.getValue()
    const type = type$.getValue()
    if (isEmpty(data)) return <Empty icon="chart-bar-off" title={text('WIDGETS.CHART.NO_DATA')} />
    // What shows only a picture names its layers itself.
    const explained = isPicture$.getValue() ? [] : getLegend(data)
    return (
      <div class={`tavrik-widget-chart ${hasSlices(type) ? 'tavrik-widget-chart--slices' : ''}`}>
        <div class="tavrik-widget-chart__canvas">
          <canvas ref={draws} />
        </div>
        {explained.length > 0 && (
          <ul class="tavrik-widget-chart__legend" aria-hidden="true">
            {explained.map(({ value, label, color, figure }) => (
              <li key={String(value)} class="ui-meta">
                <i class="tavrik-widget-chart__dot" style={{ background: color }} />
                <span class="ui-truncate" dir="auto">
                  {label}
                </span>
                <span class="ui-number">{figure}</span>
              </li>
            ))}
          </ul>
        )}
        <ul
          class={isPicture$.getValue() ? 'ui-hidden-text' : 'tavrik-widget-chart__parts'}
          aria-label={title$.getValue()}
        >
          {data.amounts.flatMap((amounts, layer) =>
            amounts.map((amount, part) => {
              if (!amount) return null
              const names = joinNames([data.parts[part]?.label, data.layers[layer]?.label])
              const said = writeWithName(names, write(amount, layer))
              return (
                <li key={`${layer} ${part}`}>
                  {isPicture$.getValue() ? (
                    said
                  ) : (
                    <button type="button" onClick={() => onPress(part, layer)}>
                      {said}
                    </button>
                  )}
                </li>
              )
            }),
          )}
        </ul>
      </div>
    )
  }
})
