/** A chart as a picture that stands alone: on the page its title and its legend are text beside the canvas. */
import { lookOf } from './drawing'

interface Explained {
  label: string
  color: string
}

/** In pixels of the page. */
const padding = 16
const line = 22
const dot = 10
const maxLetters = 60

export function drawPicture(chart: HTMLCanvasElement, title: string, legend: readonly Explained[]): HTMLCanvasElement {
  const look = lookOf(chart)
  const scale = chart.width / (chart.clientWidth || chart.width)
  const width = chart.width / scale
  const height = chart.height / scale
  const picture = document.createElement('canvas')
  const context = picture.getContext('2d') as CanvasRenderingContext2D
  const fonts = { title: `600 15px ${look.font}`, label: `12px ${look.font}` }
  const widthOf = (text: string, font: string) => {
    context.font = font
    return context.measureText(text).width
  }
  const labels = legend.map(({ label }) => (label.length > maxLetters ? `${label.slice(0, maxLetters)}…` : label))
  const widthOfLegend = legend.length
    ? padding + dot + 6 + Math.max(...labels.map(label => widthOf(label, fonts.label)))
    : 0
  const top = title ? padding + line : padding
  const heightOfBody = Math.max(height, legend.length * line)

  const widthOfAll = Math.max(width + widthOfLegend, widthOf(title, fonts.title)) + 2 * padding
  picture.width = Math.ceil(widthOfAll * scale)
  picture.height = Math.ceil((top + heightOfBody + padding) * scale)
  context.scale(scale, scale)
  context.fillStyle = look.surface
  context.fillRect(0, 0, picture.width, picture.height)
  context.textBaseline = 'middle'
  context.fillStyle = look.text
  context.font = fonts.title
  context.fillText(title, padding, padding + line / 2 - 4)
  context.drawImage(chart, padding, top + (heightOfBody - height) / 2, width, height)

  context.font = fonts.label
  const left = padding + width + padding
  const first = top + (heightOfBody - legend.length * line) / 2 + line / 2
  for (const [index, { color }] of legend.entries()) {
    const middle = first + index * line
    context.fillStyle = color
    context.beginPath()
    context.arc(left + dot / 2, middle, dot / 2, 0, 2 * Math.PI)
    context.fill()
    context.fillStyle = look.text
    context.fillText(labels[index] ?? '', left + dot + 6, middle)
  }
  return picture
}
