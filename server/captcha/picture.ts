/**
 * Digits as bent strokes among other lines. It leaves as pixels, since the shapes of a drawing would spell the
 * solution.
 */
import sharp from 'sharp'

/** Each is one stroke through these points, x then y, in a box of 6 by 9. Those that look like letters are left out. */
const strokes: Record<string, string> = {
  2: '02 11 30 51 62 54 09 69',
  3: '01 20 40 61 53 24 55 67 58 39 19 08',
  4: '59 50 06 66',
  5: '60 10 04 33 54 66 58 39 19 08',
  6: '50 30 12 05 08 29 49 68 66 44 24 06',
  7: '00 60 35 29',
  8: '34 13 01 20 40 61 53 34 15 07 18 39 58 67 55 34',
  9: '63 45 25 03 01 20 40 61 64 57 39 19',
}
export const digits = Object.keys(strokes)
const width = 240
const height = 80

const between = (least: number, most: number) => least + Math.random() * (most - least)

function drawDigit(digit: string, middle: number): string {
  const points = (strokes[digit] ?? '')
    .split(' ')
    .map(([x, y]) => `${(Number(x) - 3) * 4 + between(-1, 1)},${(Number(y) - 4.5) * 4.6 + between(-1, 1)}`)
  const place = `translate(${middle + between(-3, 3)} ${height / 2 + between(-9, 9)}) rotate(${between(-20, 20)}) scale(${between(0.9, 1.15)})`
  return `<polyline points="${points.join(' ')}" transform="${place}" stroke-width="${between(2.8, 3.6)}"/>`
}

function drawLine(): string {
  const y = () => between(5, height - 5)
  return `<path d="M0 ${y()} C80 ${y()} 160 ${y()} ${width} ${y()}" stroke-width="${between(1, 2)}"/>`
}

export async function drawCaptcha(solution: string): Promise<string> {
  const shapes = [...solution].map((digit, index) =>
    drawDigit(digit, 14 + ((index + 0.5) * (width - 28)) / solution.length),
  )
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="#f1f5f5"/>
    <g fill="none" stroke="#17494d" stroke-linecap="round" stroke-linejoin="round">${shapes.join('')}${drawLine()}${drawLine()}${drawLine()}</g></svg>`
  // Guests wait for it on far lines, and two colours with those between them are enough.
  const pixels = await sharp(Buffer.from(drawing)).png({ palette: true, colours: 8 }).toBuffer()
  return `<img src="data:image/png;base64,${pixels.toString('base64')}" width="${width}" height="${height}" alt="CAPTCHA">`
}
