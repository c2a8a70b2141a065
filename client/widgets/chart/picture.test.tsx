import { expect, test } from 'vitest'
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
