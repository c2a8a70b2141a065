import type { Chart, ChartConfiguration, ChartData, ChartOptions, TooltipItem } from 'chart.js'
import { component, directive, peek } from '#client/core'

export interface Plot {
  type: 'bar' | 'line'
  data: ChartData
  options?: ChartOptions
}

/** As the page writes texts and lines, in whatever theme. */
function colorsOf(element: Element) {
  const style = getComputedStyle(element)
  const read = (name: string) => style.getPropertyValue(name).trim()
  return { text: read('--tav-text-secondary'), line: read('--tav-border'), font: style.fontFamily }
}

/** In the colours of the page. */
export function dressed(element: Element, options: ChartOptions): ChartOptions {
  const { text, line, font } = colorsOf(element)
  const scales = Object.fromEntries(
    (['x', 'y'] as const).map(axis => {
      const given = options.scales?.[axis]
      return [
        axis,
        {
          ...given,
          ticks: { color: text, ...given?.ticks },
          grid: { color: line, display: axis === 'y', ...given?.grid },
        },
      ]
    }),
  )
  const legend = { labels: { color: text, boxWidth: 12, boxHeight: 12 }, ...options.plugins?.legend }
  return {
    spanGaps: true,
    responsive: true,
    maintainAspectRatio: false,
    animation: { duration: 0 },
    font: { family: font },
    ...options,
    plugins: { ...options.plugins, legend },
    scales,
  } as ChartOptions
}

const sumOf = (items: readonly TooltipItem<'bar'>[]) => items.reduce((sum, { parsed }) => sum + (parsed.y ?? 0), 0)

/** One bar a day, made of its parts. The tip shows all of them and their sum, wherever in the bar it is. */
export const stackedDays: ChartOptions = {
  interaction: { intersect: false, mode: 'index' },
  plugins: { tooltip: { callbacks: { footer: items => `Total: ${sumOf(items as TooltipItem<'bar'>[])}` } } },
  scales: { x: { stacked: true }, y: { stacked: true, beginAtZero: true, ticks: { precision: 0 } } },
}

interface ConsoleChartProps {
  label: string
  plot: Plot
  /** For whoever shows and hides its lines. */
  onMade?: (chart: Chart) => void
}

/** A chart of the drawing library. It follows its plot and the colours of the page. */
export const ConsoleChart = component<ConsoleChartProps>('adminChart', ({ label$, plot$, onMade }, scope) => {
  const library = scope.service('AdminChartService').loadChartLibrary()
  const { activeBackground$ } = scope.service('BackgroundsService')
  const draws = directive((canvas: HTMLCanvasElement) => {
    const drawing = scope.child('chart')
    let chart: Chart | undefined
    const draw = (Library: Awaited<typeof library>) => {
      const { type, data, options = {} } = peek(plot$)
      if (chart && (chart.config as ChartConfiguration).type !== type) {
        chart.destroy()
        chart = undefined
      }
      const dressedOptions = dressed(canvas, options)
      if (chart) {
        chart.data = data
        chart.options = dressedOptions
        chart.update()
        return
      }
      chart = new Library(canvas, { type, data, options: dressedOptions } as ChartConfiguration)
      onMade(chart)
    }
    library.then(
      Library => {
        if (drawing.isEnded) return
        draw(Library)
        drawing.own(plot$.onChange(() => draw(Library)))
        // The page takes its new colours first.
        drawing.own(activeBackground$.onChange(() => void drawing.after(50, () => draw(Library))))
      },
      error => console.error('The charts could not be loaded', error),
    )
    drawing.own(() => chart?.destroy())
    return () => drawing.end()
  })
  return () => (
    <div class="tavrik-staff__chart">
      <canvas ref={draws} role="img" aria-label={label$.getValue()} />
    </div>
  )
})
