/** What stands in the sample notebook: what the studio has learned about paper. */
import type { TextKey } from '../texts'

export const name: TextKey = 'SAMPLES.WORKSHOP_NOTES'

export const tasks = {
  send: { title: 'SAMPLES.SEND_TWO_ORIGINS_TO_THE_PRINTER', isDone: true },
  print: { title: 'SAMPLES.PRINT_TEST_ON_KRAFT_PAPER', isDone: false },
} as const satisfies Record<string, { title: TextKey; isDone: boolean }>

/** A text refers to other pages by their keys here: `{kraft}`. */
type Block = readonly [depth: 0 | 1 | 2, content: TextKey | { task: keyof typeof tasks }]
interface SamplePage {
  title: TextKey | { daysAgo: number }
  blocks: readonly Block[]
}

export const pages = {
  kraft: {
    title: 'SAMPLES.KRAFT_PAPER',
    blocks: [
      [0, 'SAMPLES.WHAT_WORKS'],
      [1, 'SAMPLES.DARK_INKS_PRINT_TRUE'],
      [1, 'SAMPLES.THINNEST_LINES_AND_SMALLEST_TYPE'],
      [2, 'SAMPLES.THINNER_LINES_BREAK_UP'],
      [1, 'SAMPLES.HAND_STAMPS_DRY_QUICKLY'],
      [0, 'SAMPLES.NEXT_TEST'],
      [1, { task: 'send' }],
      [1, { task: 'print' }],
      [1, 'SAMPLES.ASK_FOR_HEAVIER_PAPER_TOO'],
      [0, 'SAMPLES.OPEN_QUESTIONS'],
      [1, 'SAMPLES.DOES_OIL_SHOW_THROUGH'],
      [1, 'SAMPLES.SAME_STOCK_FOR_GIFT_BOXES'],
    ],
  },
  colours: {
    title: 'SAMPLES.COLOURS_BY_ORIGIN',
    blocks: [
      [0, 'SAMPLES.ETHIOPIA_IS_APRICOT'],
      [0, 'SAMPLES.THE_SAME_COLOUR_EVERYWHERE'],
    ],
  },
  printers: {
    title: 'SAMPLES.PRINTERS_AND_PRICES',
    blocks: [
      [0, 'SAMPLES.LINDGREN_KEEPS_IT_IN_STOCK'],
      [0, 'SAMPLES.PRICES_BY_PIECES'],
    ],
  },
  labels: {
    title: 'SAMPLES.LABELS',
    blocks: [
      [0, 'SAMPLES.DECISIONS'],
      [1, 'SAMPLES.PAPER_STAYS_UNCOATED'],
      [2, 'SAMPLES.WHITE_ONLY_FOR_GIFT_BOXES'],
    ],
  },
  giftBoxes: {
    title: 'SAMPLES.GIFT_BOXES',
    blocks: [
      [0, 'SAMPLES.MATERIALS'],
      [1, 'SAMPLES.SLEEVE_OVER_A_WHITE_BOX'],
    ],
  },
  print: { title: 'SAMPLES.PRINT_AS_A_TAG', blocks: [[0, 'SAMPLES.PROOFS_BY_NOON']] },
  menu: { title: 'SAMPLES.MENU_BOARDS', blocks: [[0, 'SAMPLES.KRAFT_PAPER_FOR_THE_DAILY_MENU']] },
  diary: { title: { daysAgo: 6 }, blocks: [[0, 'SAMPLES.SAMPLES_ARRIVE_ON_FRIDAY']] },
} as const satisfies Record<string, SamplePage>
