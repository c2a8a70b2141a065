/** Sheets on a desk, drawn from the tokens, so that every theme has its own. */
import type { VNode } from 'preact'

interface Size {
  width: number
  height: number
}
/** What stands on a sheet of that size, below its title. */
type Content = (size: Size) => VNode | VNode[]

const { round } = Math
const line = (x: number, y: number, width: number, height = 12) => (
  <rect class="l" x={x} y={y} width={width} height={height} rx={height / 2} />
)
const label = (color: string, x: number, y: number, width: number, height: number, radius = 5) => (
  <rect class="c" data-color={color} x={x} y={y} width={width} height={height} rx={radius} />
)
const titled =
  (content: Content): Content =>
  size => (
    <>
      {line(24, 22, round(size.width * 0.26))}
      {content(size)}
    </>
  )

/** Each with the length of its name, and the colour of its label. */
const tasks = (...rows: readonly [length: number, color?: string][]) =>
  titled(({ width }) =>
    rows.map(([length, color], index) => (
      <>
        <circle class="o" cx="32" cy={70 + 40 * index} r="8" />
        {line(52, 64 + 40 * index, length)}
        {color && label(color, width - 96, 62 + 40 * index, 72, 16)}
      </>
    )),
  )

/** Columns of cards. */
const board = (...columns: readonly (readonly [height: number, length: number, color: string][])[]) =>
  titled(() =>
    columns.flatMap((cards, column) => {
      const x = 24 + 168 * column
      let next = 62
      return cards.map(([height, length, color]) => {
        const y = next
        next += height + 12
        return (
          <>
            <rect class="k" x={x} y={y} width="152" height={height} rx="10" />
            {line(x + 14, y + 16, length, 10)}
            {label(color, x + 14, y + height - 24, 44, 12, 4)}
          </>
        )
      })
    }),
  )

const chart = (...bars: readonly number[]) =>
  titled(({ height }) =>
    bars.map((bar, index) =>
      label(index < bars.length - 1 ? 'grey' : 'teal', 28 + 44 * index, height - 28 - bar, 26, bar),
    ),
  )

const timeline = (...bars: readonly [color: string, x: number, width: number][]) =>
  titled(() => bars.map(([color, x, width], index) => label(color, x, 66 + 32 * index, width, 20)))

/** Weeks below each other, each with something that takes some of its seven days. */
const calendar = (...weeks: readonly [color: string, day: number, days: number][]) =>
  titled(({ width, height }) => {
    const [right, bottom] = [width - 24, height - 24]
    const day = (right - 24) / 7
    const week = (bottom - 62) / weeks.length
    const columns = Array.from({ length: 8 }, (_, index) => `M${round(24 + day * index)} 62V${bottom}`)
    const rows = Array.from({ length: weeks.length + 1 }, (_, index) => `M24 ${round(62 + week * index)}H${right}`)
    return (
      <>
        <path class="g" d={[...columns, ...rows].join('')} />
        {weeks.map(([color, first, days], index) =>
          label(color, round(26 + day * first), round(62 + week * (index + 0.42)), round(day * days - 6), 16),
        )}
      </>
    )
  })

const branches = [
  ['sky', 0.2],
  ['violet', 0.4],
  ['orange', 0.62],
  ['lime', 0.82],
] as const
const mindMap: Content = ({ width, height }) => {
  const middle = height / 2
  return (
    <>
      <rect class="k" x="28" y={middle - 20} width="122" height="40" rx="10" />
      {line(44, middle - 6, 70)}
      {branches.map(([color, part]) => {
        const y = round(height * part)
        return (
          <>
            <path class="b" data-color={color} d={`M150 ${middle}C210 ${middle} 200 ${y} 256 ${y}H${width - 40}`} />
            {width > 306 && line(256, y - 26, width - 306, 18)}
          </>
        )
      })}
    </>
  )
}

const note: Content = size => (
  <>
    <rect class="n" data-color="yellow" x="0" y="0" {...size} rx="14" />
    {[210, 240, 180].map((length, index) => line(24, 28 + 24 * index, length))}
  </>
)

const rows: readonly { height: number; sheets: readonly [width: number, content: Content][] }[] = [
  {
    height: 250,
    sheets: [
      [
        520,
        board(
          [
            [56, 115, 'orange'],
            [104, 102, 'orange'],
          ],
          [[104, 102, 'teal']],
        ),
      ],
      [360, tasks([127, 'yellow'], [176], [175, 'purple'], [188], [156, 'yellow'])],
      [300, chart(111, 104, 140, 140, 81)],
      [560, calendar(['green', 1, 3], ['sky', 0, 2], ['sky', 1, 3], ['orange', 2, 3], ['sky', 1, 3])],
      [360, tasks([146], [199], [140, 'ocean'], [201, 'violet'], [145])],
    ],
  },
  {
    height: 330,
    sheets: [
      [330, mindMap],
      [560, calendar(['green', 1, 2], ['green', 2, 3], ['violet', 3, 2], ['sky', 2, 3], ['violet', 2, 3])],
      [420, tasks([168, 'orange'], [192, 'orange'], [167, 'purple'], [132, 'violet'], [169], [127, 'orange'], [197])],
      [
        540,
        board(
          [[72, 104, 'violet']],
          [[104, 114, 'magenta']],
          [
            [104, 93, 'violet'],
            [56, 84, 'teal'],
          ],
        ),
      ],
      [300, note],
    ],
  },
  {
    height: 300,
    sheets: [
      [420, tasks([179, 'orange'], [229], [165, 'violet'], [179], [233, 'purple'], [120, 'orange'])],
      [300, mindMap],
      [
        560,
        timeline(
          ['orange', 24, 235],
          ['violet', 95, 130],
          ['violet', 138, 175],
          ['lime', 214, 195],
          ['violet', 274, 95],
          ['lime', 359, 110],
          ['lime', 440, 96],
        ),
      ],
      [360, chart(199, 193, 162, 107, 80, 156, 181)],
      [460, tasks([184], [185, 'ocean'], [177, 'yellow'], [175, 'green'], [156, 'purple'], [266, 'purple'])],
    ],
  },
  {
    height: 330,
    sheets: [
      [560, calendar(['teal', 3, 2], ['sky', 0, 2], ['sky', 3, 3], ['orange', 0, 2], ['sky', 2, 3])],
      [380, mindMap],
      [
        540,
        board(
          [
            [72, 110, 'orange'],
            [56, 94, 'sky'],
            [104, 94, 'orange'],
          ],
          [[72, 87, 'teal']],
          [[104, 115, 'teal']],
        ),
      ],
      [420, tasks([121, 'ocean'], [209, 'violet'], [135], [131], [119, 'purple'], [142], [143, 'orange'])],
      [300, chart(127, 229, 120, 168, 187)],
    ],
  },
  {
    height: 260,
    sheets: [
      [400, tasks([160, 'violet'], [140, 'purple'], [130, 'ocean'], [127], [184])],
      [
        560,
        timeline(
          ['violet', 24, 102],
          ['orange', 93, 173],
          ['orange', 183, 101],
          ['violet', 232, 91],
          ['violet', 287, 104],
          ['lime', 329, 207],
        ),
      ],
      [360, tasks([193, 'yellow'], [172, 'green'], [145, 'green'], [162, 'ocean'], [169, 'purple'])],
      [420, mindMap],
      [400, tasks([213, 'green'], [170, 'purple'], [155], [153, 'yellow'], [201, 'yellow'])],
    ],
  },
]
const gap = 24

export const DeskPicture = () => {
  let y = -260
  return (
    <svg class="tavrik-desk" viewBox="0 0 1440 900" preserveAspectRatio="xMidYMid slice" aria-hidden="true">
      <g transform="rotate(-14 720 450) translate(-330 0)">
        {rows.map(({ height, sheets }, row) => {
          const top = y
          y += height + gap
          let x = -60 - 96 * row
          return sheets.map(([width, content]) => {
            const left = x
            x += width + gap
            return (
              <g transform={`translate(${left} ${top})`}>
                <rect class="s" x="0" y="0" width={width} height={height} rx="14" />
                {content({ width, height })}
              </g>
            )
          })
        })}
      </g>
    </svg>
  )
}
