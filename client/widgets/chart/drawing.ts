/** The drawing library, with only the kinds of charts that there are. It loads with the first chart. */
import {
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  type ChartConfiguration,
  DoughnutController,
  Filler,
  LinearScale,
  LineController,
  LineElement,
  PieController,
  type Plugin,
  PointElement,
  Tooltip,
} from 'chart.js'
import { minBy } from 'es-toolkit'
import { writeWithName } from '#client/core'
import { shorten } from '#shared/text/shorten'
import { getTransparentColor } from '#shared/utils/colors'
import { type ChartData, totalOf } from './chart-data'
import { type ChartTypeKey, hasSlices } from './chart-types'

/** Of the name below a bar. */
const maxLabelLetters = 32
/** Longer ones take two lines where they have two words. */
const maxLineLetters = 14
/** Of the figures beside the bars: "€ 5,000.00" */
const emptyDecimals = /[.,]00(?!\d)/
/** Where bars would be needles far from each other. */
const wideChartPx = 700
/** For each pixel of the page. */
const pointsInPrint = 3

Chart.register(
  ...[ArcElement, BarController, BarElement, CategoryScale, DoughnutController, LinearScale],
  ...[Filler, LineController, LineElement, PieController, PointElement, Tooltip],
)

export interface ChartLook {
  text: string
  line: string
  surface: string
  font: string
}
/** Read off the page, so that every theme has its own. */
export function lookOf(element: Element): ChartLook {
  const style = getComputedStyle(element)
  const read = (name: string) => style.getPropertyValue(name).trim()
  return {
    text: read('--tav-text-muted'),
    line: read('--tav-border'),
    surface: read('--tav-surface-sheet'),
    font: style.fontFamily,
  }
}

/** With more of them, some go without their names. */
const maxNamed = 8
/** In pixels. */
const tickSize = 11
const gap = { ofWords: 3, ofLines: 12 }

/** Each word of a line of its own, unless several fit. Undefined: a word is too long for the width below its part. */
function breakLabel({ ctx, width, ticks }: CategoryScale, label: string): string[] | undefined {
  const fits = (line: string, room: number) => ctx.measureText(line).width <= width / ticks.length - room
  const lines: string[] = []
  for (const word of label.split(' ')) {
    if (!fits(word, gap.ofWords)) return undefined
    const longer = `${lines.at(-1)} ${word}`
    if (lines.length && fits(longer, gap.ofLines)) lines[lines.length - 1] = longer
    else lines.push(word)
  }
  return lines
}
/** All names below the bars, level; undefined where they have to stand aslant. */
function breakLabels(scale: CategoryScale, font: string): string[][] | undefined {
  if (scale.ticks.length > maxNamed) return undefined
  scale.ctx.font = `${tickSize}px ${font}`
  const all = scale.ticks.map((_, index) => breakLabel(scale, shorten(scale.getLabelForValue(index), maxLabelLetters)))
  return all.includes(undefined) ? undefined : (all as string[][])
}

/** At the gap that is nearest to the middle. */
function inTwoLines(label: string): string | string[] {
  const gaps = [...label.matchAll(/ /g)].map(({ index }) => index)
  const gap = minBy(gaps, at => Math.abs(at - label.length / 2))
  return gap && label.length > maxLineLetters ? [label.slice(0, gap), label.slice(gap + 1)] : label
}

/** The whole in the middle of the ring, as large as fits. */
const drawTotal = (getDrawing: () => Drawing): Plugin<'doughnut'> => ({
  id: 'total',
  beforeDraw({ ctx, chartArea: { left, top, width, height }, options }) {
    const { data, write } = getDrawing()
    if (!data.parts.length) return
    const written = write(totalOf(data, 0), 0)
    const size = (Math.min(height, width) / 80) * 0.9 ** written.length
    ctx.save()
    ctx.font = `600 ${size.toFixed(2)}em ${(options.font as { family?: string } | undefined)?.family ?? 'sans-serif'}`
    ctx.textBaseline = 'middle'
    ctx.fillStyle = String(options.color)
    ctx.fillText(written, Math.round((width - ctx.measureText(written).width) / 2) + left, top + height / 2)
    ctx.restore()
  },
})

export interface Drawing {
  type: ChartTypeKey
  data: ChartData
  look: ChartLook
  /** Of the numbers, which else are written as the browser likes. */
  locale: string
  yLabel: string | null
  /** Lines stand on areas of their colour. */
  isFilled?: boolean
  /** For people who asked for less motion. */
  isStill?: boolean
  onPress: (part: number, layer: number) => void
  /** An amount of a layer, as its field writes it. */
  write(amount: number, layer: number): string
}

const datasetsOf = ({ type, data, look, isFilled }: Drawing) =>
  data.amounts.map((amounts, index) => {
    const layer = data.layers[index]
    const colors = layer?.color ?? data.parts.map(({ color }) => color)
    return {
      data: [...amounts],
      label: layer?.label ?? '',
      backgroundColor: colors,
      // Alone a slice has nobody to be parted from.
      ...(hasSlices(type) && { borderColor: look.surface, borderWidth: amounts.filter(Boolean).length > 1 ? 2 : 0 }),
      ...(type === 'bar' && {
        borderColor: look.surface,
        borderWidth: { top: 1 },
        borderRadius: 3,
        maxBarThickness: ({ chart }: { chart: Chart }) => (chart.width > wideChartPx ? 96 : 44),
      }),
      ...(type === 'line' && {
        borderColor: layer?.color ?? data.parts[0]?.color ?? look.text,
        backgroundColor: getTransparentColor(layer?.color ?? '#777777', 0.35),
        pointBackgroundColor: colors,
        fill: isFilled ? ('stack' as const) : false,
        pointRadius: 4,
        tension: 0.3,
        borderWidth: 2,
        spanGaps: true,
      }),
    }
  })

function optionsOf({
  type,
  data,
  look,
  locale,
  yLabel,
  isFilled,
  isStill,
  onPress,
  write,
}: Drawing): ChartConfiguration['options'] {
  // A line that lies on others would be read at the height of them all.
  const axis = {
    stacked: type !== 'line' || isFilled,
    border: { display: false },
    ticks: { color: look.text, font: { size: tickSize } },
  }
  return {
    responsive: true,
    maintainAspectRatio: false,
    animation: isStill ? false : { duration: 280 },
    color: look.text,
    locale,
    font: { family: look.font },
    layout: { padding: { top: 8, right: 2 } },
    plugins: {
      legend: { display: false },
      tooltip: {
        boxPadding: 4,
        callbacks: {
          label({ raw, dataset: { label }, datasetIndex }) {
            const amount = write(Number(raw), datasetIndex)
            return label ? writeWithName(label, amount) : amount
          },
        },
      },
    },
    onClick(event, [active]) {
      if (event.type === 'click' && active) onPress(active.index, active.datasetIndex)
    },
    onHover(_, active, { canvas }) {
      canvas.style.cursor = active.length ? 'pointer' : ''
    },
    ...(hasSlices(type)
      ? {}
      : {
          scales: {
            x: {
              ...axis,
              grid: { display: false },
              afterCalculateLabelRotation(scale: CategoryScale) {
                if (breakLabels(scale, look.font)) scale.labelRotation = 0
              },
              ticks: {
                ...axis.ticks,
                autoSkip: data.parts.length > maxNamed,
                // Aslant, the name of a long list would run out of the chart and leave no room for the others.
                callback(this: CategoryScale, value: number) {
                  const lines = breakLabels(this, look.font)?.[value]
                  return lines ?? inTwoLines(shorten(this.getLabelForValue(value), maxLabelLetters))
                },
              },
            },
            y: {
              ...axis,
              beginAtZero: true,
              grid: { color: look.line },
              ticks: {
                ...axis.ticks,
                precision: 0,
                maxTicksLimit: 6,
                callback: (value: number | string) => write(Number(value), 0).replace(emptyDecimals, ''),
              },
              title: { display: yLabel !== null, text: yLabel ?? '', color: look.text, font: { size: 11 } },
            },
          },
        }),
  } as ChartConfiguration['options']
}

export function drawChart(canvas: HTMLCanvasElement, first: Drawing) {
  let drawing = first
  const pressed = { onPress: (part: number, layer: number) => drawing.onPress(part, layer) }
  const total = drawTotal(() => drawing)
  const make = () =>
    new Chart(canvas, {
      type: drawing.type,
      data: { labels: drawing.data.parts.map(({ label }) => label), datasets: datasetsOf(drawing) },
      options: optionsOf({ ...drawing, ...pressed }),
      plugins: drawing.type === 'doughnut' ? [total as Plugin] : [],
    } as ChartConfiguration)
  let chart = make()
  return {
    /** Of the same kind it changes in place. */
    update(next: Drawing): void {
      const isOtherKind = next.type !== drawing.type
      drawing = next
      if (isOtherKind) {
        chart.destroy()
        chart = make()
        return
      }
      chart.data.labels = next.data.parts.map(({ label }) => label)
      chart.data.datasets = datasetsOf(next) as typeof chart.data.datasets
      chart.options = optionsOf({ ...next, ...pressed }) as typeof chart.options
      chart.update('none')
    },
    /** Holds more points meanwhile than most screens have, so that a picture of it is sharp on paper. */
    inPrint<Result>(use: () => Result): Result {
      const draw = (ratio: number) => {
        // Ends what still moves.
        chart.update('none')
        chart.options.devicePixelRatio = ratio
        chart.resize()
        chart.draw()
      }
      draw(Math.max(devicePixelRatio, pointsInPrint))
      try {
        return use()
      } finally {
        // As many as the screen has.
        draw(0)
      }
    },
    destroy: () => chart.destroy(),
  }
}
