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

test('a chart is drawn sharp enough for paper where it is saved, and as before on the page', () => {
  const frame = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => frame.remove())
  frame.style.cssText = 'position: relative; width: 200px; height: 100px'
  const canvas = frame.appendChild(document.createElement('canvas'))
  const bar = { value: 1, label: 'Kitchen', color: '#ff0000' }
  const chart = drawChart(canvas, {
    type: 'bar',
    data: { parts: [bar], layers: [{ ...bar, label: '' }], amounts: [[5]] },
    look: lookOf(canvas),
    locale: 'en',
    yLabel: null,
    onPress: () => {},
    write: String,
  })
  onTestFinished(chart.destroy)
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
