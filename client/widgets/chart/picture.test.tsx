import { Chart } from 'chart.js'
import { expect, onTestFinished, test } from 'vitest'
import { drawChart, lookOf } from './drawing'
import { drawPicture } from './picture'

test('the saved picture of a chart has its legend beside it, all of it', () => {
  const chart = document.createElement('canvas')
  ;[chart.width, chart.height] = [100, 40]
  const colors = ['#ff0000', '#00ff00', '#0000ff', '#ff00ff', '#00ffff']
  const picture = drawPicture(
    chart,
    'Tasks',
    colors.map((color, index) => ({ color, label: `Stage ${index}` })),
  )
  const { data } = (picture.getContext('2d') as CanvasRenderingContext2D).getImageData(
    ...([100, 0, picture.width - 100, picture.height] as const),
  )
  const found = new Set<string>()
  for (let at = 0; at < data.length; at += 4)
    found.add(`#${[...data.slice(at, at + 3)].map(part => part.toString(16).padStart(2, '0')).join('')}`)
  expect(colors.filter(color => !found.has(color))).toEqual([])
})

function draw(size: { width: number; height: number }, labels: readonly string[]) {
  const frame = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => frame.remove())
  frame.style.cssText = `position: relative; width: ${size.width}px; height: ${size.height}px`
  const canvas = frame.appendChild(document.createElement('canvas'))
  const parts = labels.map(label => ({ value: label, label, color: '#ff0000' }))
  const chart = drawChart(canvas, {
    type: 'bar',
    data: { parts, layers: [{ value: 1, label: '', color: '#ff0000' }], amounts: [parts.map(() => 5)] },
    look: lookOf(canvas),
    locale: 'en',
    yLabel: null,
    isStill: true,
    onPress: () => {},
    write: String,
  })
  onTestFinished(chart.destroy)
  return { canvas, chart }
}

test.each([
  ['stand level, in as many lines as they have words', 300, 0],
  ['stand aslant where a word is too long', 130, 50],
])('below up to eight bars all names %s', (_case, width, rotation) => {
  const { canvas } = draw({ width, height: 200 }, ['Rebrand', 'Harbour Street café', 'Autumn campaign'])
  const axis = Chart.getChart(canvas)?.scales.x
  expect([axis?.ticks.length, Math.round(axis?.labelRotation ?? -1)]).toEqual([3, rotation])
})

test('a chart is drawn sharp enough for paper where it is saved, and as before on the page', () => {
  const { canvas, chart } = draw({ width: 200, height: 100 }, ['Kitchen'])
  const countRed = () => {
    const { data } = (canvas.getContext('2d') as CanvasRenderingContext2D).getImageData(
      0,
      0,
      canvas.width,
      canvas.height,
    )
    return Array.from({ length: data.length / 4 }, (_, at) => data[at * 4] === 255 && !data[at * 4 + 1]).filter(Boolean)
      .length
  }
  const before = canvas.width
  const [width, red] = chart.inPrint(() => [canvas.width, countRed()])
  expect(width).toBe(600)
  expect(red).toBeGreaterThan(1000)
  expect(canvas.width).toBe(before)
})
