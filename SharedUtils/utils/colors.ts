/**
 * Colour arithmetic for categories, charts and calendars. Colours are texts: "#43bfff", "#abc" or "rgb(90, 120, 240)".
 */

interface Rgb {
  channels: number[]
  /** As it was written, where there was one. */
  alpha: string | undefined
}

const channel = String.raw`\s*(25[0-5]|2[0-4]\d|1\d\d|[1-9]?\d)\s*`
const rgbText = new RegExp(String.raw`^rgba?\(${channel},${channel},${channel}(?:,\s*(0?\.\d+|[01])\s*)?\)$`, 'i')

function readRgb(color: string): Rgb | undefined {
  const [, red, green, blue, alpha] = rgbText.exec(color) ?? []
  return red === undefined ? undefined : { channels: [red, green, blue].map(Number), alpha }
}
const writeRgb = (channels: readonly number[], alpha?: string | number) =>
  alpha === undefined ? `rgb(${channels.join(', ')})` : `rgba(${[...channels, alpha].join(', ')})`

const expandShortHex = (color: string) =>
  /^#?[\da-f]{3}$/i.test(color) ? `#${color.replace('#', '').replace(/./g, '$&$&')}` : color
const toHex = (channel: number) => channel.toString(16).padStart(2, '0')

/** Colour names and other notations stay as they are. */
function changeColor(color: string, ratio: number, darker: boolean): string {
  const whole = expandShortHex(color.trim())
  const step = Math.round(256 * ratio)
  const change = (channel: number) => (darker ? Math.max(channel - step, 0) : Math.min(channel + step, 255))

  const rgb = readRgb(whole)
  if (rgb) return writeRgb(rgb.channels.map(change), rgb.alpha)
  const [, ...pairs] = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})/i.exec(whole) ?? []
  return pairs.length ? `#${pairs.map(pair => toHex(change(Number.parseInt(pair, 16)))).join('')}` : color
}
export const getLighterColor = (color: string, ratio: number): string => changeColor(color, ratio, false)
export const getDarkerColor = (color: string, ratio: number): string => changeColor(color, ratio, true)

/** Replaces the transparency that the colour had. What is no colour counts as black. */
export function getTransparentColor(color: string, alpha = 1): string {
  const share = Math.min(Math.max(alpha, 0), 1)
  if (color.startsWith('#')) return `${expandShortHex(color).slice(0, 7)}${toHex(Math.round(255 * share))}`
  return writeRgb(readRgb(color)?.channels ?? [0, 0, 0], share)
}

/** Hue in degrees from 0 up to, not including, 360; saturation and lightness in percent. */
export function HSLToHex(h: number, s: number, l: number): string {
  const lightness = l / 100
  const chroma = ((1 - Math.abs(2 * lightness - 1)) * s) / 100
  const second = chroma * (1 - Math.abs(((h / 60) % 2) - 1))
  const sectors = [
    [chroma, second, 0],
    [second, chroma, 0],
    [0, chroma, second],
    [0, second, chroma],
    [second, 0, chroma],
    [chroma, 0, second],
  ]
  const channels = sectors[Math.floor(h / 60)] ?? [0, 0, 0]
  return `#${channels.map(channel => toHex(Math.round(255 * (channel + lightness - chroma / 2)))).join('')}`
}
