/** Fernhill Studio, four designers and their clients: what people find when they open the app for the first time. */
import type { TextKey } from '../texts'

/** Days from today, so that the sample never grows old. */
type Day = number
/**
 * Whoever can own a sample task or project step. The owner lists take only these four, so a name
 * has to be added here before a record can use it, and taking one away stops every record that
 * still names it from compiling.
 */
export type Colleague = 'me' | 'jonas' | 'amira' | 'tomasz'

// biome-ignore format: a record a row
export const studio = {
  client: 'SAMPLES.KESTREL_COFFEE',
  clientDescription: 'SAMPLES.ROASTERY_WITH_SIX_SHOPS_NEW_LOOK',
  studio: 'SAMPLES.STUDIO',
} satisfies Record<string, TextKey>

/**
 * `as const` keeps the four words as literal types. Without it `Stage` would widen to `string`,
 * and a mistyped stage in a record would compile.
 */
export const stages = ['todo', 'doing', 'review', 'done'] as const
export type Stage = (typeof stages)[number]

// biome-ignore format: a record a row
export const phases = {
  discovery: { name: 'SAMPLES.DISCOVERY', colorHex: '#43bfff' },
  identity: { name: 'SAMPLES.IDENTITY', colorHex: '#6e40e2' },
  packaging: { name: 'SAMPLES.PACKAGING', colorHex: '#fb7125' },
  launch: { name: 'SAMPLES.LAUNCH', colorHex: '#a7d43d' },
} satisfies Record<string, { name: TextKey; colorHex: string }>

// biome-ignore format: a record a row
export const kinds = {
  research: { name: 'SAMPLES.RESEARCH', colorHex: '#439ba1' },
  design: { name: 'SAMPLES.DESIGN', colorHex: '#6e40e2' },
  print: { name: 'SAMPLES.PRINT', colorHex: '#fa8b1d' },
  photo: { name: 'SAMPLES.PHOTO', colorHex: '#ed008a' },
  web: { name: 'SAMPLES.WEB', colorHex: '#007aff' },
  event: { name: 'SAMPLES.EVENT', colorHex: '#ffb900' },
} satisfies Record<string, { name: TextKey; colorHex: string }>

/**
 * A record has no id of its own: its place in `rebrand.tasks`, counted from 0, is what other tasks
 * refer to. Inserting or moving a task therefore shifts the numbers in every `waitsFor` that
 * points behind that spot, and no type check notices. Appending at the end is harmless.
 */
export interface SampleTask {
  title: TextKey
  stage: Stage
  /**
   * More than one may share a task, as the label task does with 'me' and 'tomasz'. The type would
   * also take an empty list, though each record names somebody.
   */
  owners: readonly Colleague[]
  /**
   * Negative is past, 0 is today: -28 lies four weeks back, and the wordmark, still in review at
   * -1, is one day late. A task that waits for others is due after them: the brand guide at 12
   * waits for places 3 and 4, due at -1 and 0. That order is kept by hand.
   */
  due: Day
  /** On the due day; without it the whole day is meant. */
  time?: string
  /**
   * Narrow because `phases` is checked with `satisfies` instead of being annotated as a
   * `Record<string, …>`. With the annotation its keys would be lost, and any string would pass
   * here.
   */
  phase: keyof typeof phases
  /**
   * Shares its table with `Supplier`, so renaming a kind touches both lists. Where a task names a
   * supplier, the two kinds agree, such as 'photo' for the shoot and for supplier 2; the types
   * don't demand it.
   */
  kind: keyof typeof kinds
  budget: number
  hours: number
  /**
   * Present or left out, never `false`. Nothing ties it to the stage: the three tasks that carry
   * it are also 'done', but both are written by hand.
   */
  approved?: true
  /**
   * A place in `suppliers.records`, counted from 0. As 0 is a real supplier, the one of the label
   * task, its absence has to be told by `undefined` and not by a falsy value.
   */
  supplier?: number
  notes?: TextKey
  link?: string
  /**
   * In the order in which they are listed. Each says outright whether it is checked, also when it
   * isn't: the label task has three of five done.
   */
  steps?: readonly { text: TextKey; checked: boolean }[]
  /**
   * Titles only. Unlike the steps above they hold no state, and unlike a task no owner or due day.
   */
  subtasks?: readonly TextKey[]
  /** The tasks before it, by their place in this list. */
  waitsFor?: readonly number[]
  /**
   * Tells only that the task has pictures; which ones, the record leaves open.
   */
  hasPictures?: true
}

// biome-ignore format: a record a row
export const rebrand: { name: TextKey; description: TextKey; tasks: readonly SampleTask[] } = {
  name: 'SAMPLES.REBRAND',
  description: 'SAMPLES.EVERYTHING_FROM_THE_FIRST_INTERVIEW_TO',
  tasks: [
    { title: 'SAMPLES.KICK_OFF_WORKSHOP_WITH_THE_ROASTERY', stage: 'done', owners: ['me'], due: -28, phase: 'discovery', kind: 'research', budget: 1200, hours: 16, approved: true },
    { title: 'SAMPLES.SHELF_AUDIT_IN_SIX_SHOPS', stage: 'done', owners: ['amira'], due: -22, phase: 'discovery', kind: 'research', budget: 900, hours: 12, approved: true },
    { title: 'SAMPLES.INTERVIEWS_WITH_REGULARS', stage: 'done', owners: ['tomasz'], due: -20, phase: 'discovery', kind: 'research', budget: 1450, hours: 18, approved: true },
    { title: 'SAMPLES.WORDMARK_ROUND_THREE', stage: 'review', owners: ['jonas'], due: -1, phase: 'identity', kind: 'design', budget: 3400, hours: 42, notes: 'SAMPLES.THE_CLIENT_LIKES_THE_TALL_K' },
    { title: 'SAMPLES.COLOUR_SYSTEM_FOR_EIGHT_ORIGINS', stage: 'doing', owners: ['amira'], due: 0, phase: 'identity', kind: 'design', budget: 2100, hours: 26 },
    { title: 'SAMPLES.TYPEFACE_LICENCE_FOR_PRINT_AND_WEB', stage: 'todo', owners: ['me'], due: 1, phase: 'identity', kind: 'design', budget: 780, hours: 2, link: 'https://example.org/typefaces' },
    { title: 'SAMPLES.BIRD_ILLUSTRATIONS_SECOND_SET', stage: 'doing', owners: ['tomasz'], due: 5, phase: 'identity', kind: 'design', budget: 2600, hours: 34 },
    {
      title: 'SAMPLES.BRAND_GUIDE_FIRST_DRAFT', stage: 'todo', owners: ['jonas'], due: 12, phase: 'identity', kind: 'design', budget: 1900, hours: 24, waitsFor: [3, 4],
      subtasks: ['SAMPLES.WORDMARK_SPACE_AND_SMALLEST_SIZE', 'SAMPLES.COLOURS_FOR_PRINT_AND_SCREEN', 'SAMPLES.TONE_OF_VOICE_WITH_EXAMPLES'],
    },
    {
      title: 'SAMPLES.LABEL_SYSTEM_FOR_250_G_BAGS', stage: 'doing', owners: ['me', 'tomasz'], due: 0, time: '17:00', phase: 'packaging', kind: 'print', budget: 4800, hours: 56, supplier: 0, waitsFor: [3], hasPictures: true,
      notes: 'SAMPLES.ONE_LABEL_FOR_ALL_EIGHT_ORIGINS',
      steps: [
        { text: 'SAMPLES.GRID_FOR_FRONT_AND_SIDE_PANEL', checked: true },
        { text: 'SAMPLES.EIGHT_ORIGIN_COLOURS_ON_KRAFT_AND', checked: true },
        { text: 'SAMPLES.ROAST_DATE_FIELD_FOR_THE_HAND', checked: true },
        { text: 'SAMPLES.BARCODE_AND_LEGAL_TEXT', checked: false },
        { text: 'SAMPLES.PROOF_TO_KESTREL', checked: false },
      ],
    },
    { title: 'SAMPLES.DIELINE_FOR_THE_GIFT_BOX', stage: 'todo', owners: ['amira'], due: 7, phase: 'packaging', kind: 'print', budget: 1250, hours: 14, supplier: 0 },
    { title: 'SAMPLES.PRINT_TEST_ON_KRAFT_PAPER', stage: 'todo', owners: ['tomasz'], due: 8, phase: 'packaging', kind: 'print', budget: 640, hours: 6, supplier: 1, waitsFor: [8] },
    { title: 'SAMPLES.PHOTO_SHOOT_OF_THE_FIRST_RUN', stage: 'todo', owners: ['me', 'jonas'], due: 21, phase: 'packaging', kind: 'photo', budget: 2200, hours: 16, supplier: 2, waitsFor: [10] },
    { title: 'SAMPLES.WINDOW_GRAPHICS_HARBOUR_STREET', stage: 'todo', owners: ['jonas'], due: 26, phase: 'launch', kind: 'print', budget: 1800, hours: 20, supplier: 3 },
    { title: 'SAMPLES.TEASER_PAGE', stage: 'todo', owners: ['amira'], due: 28, phase: 'launch', kind: 'web', budget: 1600, hours: 22 },
    { title: 'SAMPLES.TASTING_EVENING_INVITATION', stage: 'todo', owners: ['me'], due: 33, phase: 'launch', kind: 'event', budget: 420, hours: 5 },
  ],
}

// biome-ignore format: a record a row
export const parts = {
  rooms: { name: 'SAMPLES.ROOMS', colorHex: '#007aff' },
  interior: { name: 'SAMPLES.INTERIOR', colorHex: '#6e40e2' },
  opening: { name: 'SAMPLES.OPENING', colorHex: '#fb7125' },
} satisfies Record<string, { name: TextKey; colorHex: string }>

/**
 * Covers a span of days where a `SampleTask` has a single due day. Here too the place in the list,
 * `cafe.steps`, stands in for an id.
 */
export interface SampleProjectStep {
  title: TextKey
  part: keyof typeof parts
  /**
   * May be 0, as for the signed lease. That doesn't follow from being a milestone: the opening day
   * is one too and has 8.
   */
  hours: number
  stage: Stage
  owners: readonly Colleague[]
  /**
   * Never later than `to` in the records. The same number in both means a single day, so both ends
   * count: -26 to -24 are three days.
   */
  from: Day
  to: Day
  /**
   * Places in `cafe.steps`, not in `rebrand.tasks`. Each step starts after the last day of those
   * it waits for: the counter starts on day 3, since the floor plan at place 2 ends on day 2.
   * Moving one span can mean moving the steps behind it.
   */
  waitsFor?: readonly number[]
  /**
   * Cannot be worked out from the span: the espresso machine also takes one day, yet is no
   * milestone.
   */
  isMilestone?: true
}

// biome-ignore format: a record a row
export const cafe: { name: TextKey; description: TextKey; steps: readonly SampleProjectStep[] } = {
  name: 'SAMPLES.HARBOUR_STREET_CAFE',
  description: 'SAMPLES.FROM_THE_LEASE_TO_THE_FIRST',
  steps: [
    { title: 'SAMPLES.LEASE_SIGNED', part: 'rooms', hours: 0, stage: 'done', owners: ['me'], from: -30, to: -30, isMilestone: true },
    { title: 'SAMPLES.MEASURE_THE_ROOMS', part: 'rooms', hours: 12, stage: 'done', owners: ['tomasz'], from: -26, to: -24, waitsFor: [0] },
    { title: 'SAMPLES.FLOOR_PLAN_WITH_THE_BUILDER', part: 'rooms', hours: 40, stage: 'doing', owners: ['me', 'tomasz'], from: -4, to: 2, waitsFor: [1] },
    { title: 'SAMPLES.COUNTER_AND_SHELVES', part: 'interior', hours: 56, stage: 'todo', owners: ['tomasz'], from: 3, to: 14, waitsFor: [2] },
    { title: 'SAMPLES.MENU_BOARDS', part: 'interior', hours: 30, stage: 'doing', owners: ['jonas'], from: -1, to: 6 },
    { title: 'SAMPLES.PERMIT_FOR_THE_SIGN_OUTSIDE', part: 'rooms', hours: 6, stage: 'review', owners: ['amira'], from: -10, to: 4 },
    { title: 'SAMPLES.CROCKERY_WITH_THE_NEW_MARK', part: 'interior', hours: 24, stage: 'todo', owners: ['amira'], from: 5, to: 15 },
    { title: 'SAMPLES.ESPRESSO_MACHINE_ARRIVES', part: 'interior', hours: 3, stage: 'todo', owners: ['me'], from: 15, to: 15, waitsFor: [3] },
    { title: 'SAMPLES.EVENING_FOR_THE_NEIGHBOURS', part: 'opening', hours: 10, stage: 'todo', owners: ['jonas', 'amira'], from: 19, to: 19, waitsFor: [6, 7] },
    { title: 'SAMPLES.OPENING_DAY', part: 'opening', hours: 8, stage: 'todo', owners: ['me'], from: 21, to: 21, waitsFor: [8], isMilestone: true },
  ],
}

/**
 * Tasks point here by place, so a new supplier belongs at the end of `records`; put first, it
 * would hand every task with a supplier to the wrong one.
 */
export interface Supplier {
  name: TextKey
  kind: keyof typeof kinds
  link: string
  rate: number
  /**
   * Required, so a missing contract is written out as `false`, unlike the flags of tasks and
   * steps, which are simply left out.
   */
  contract: boolean
  notes: TextKey
}
// biome-ignore format: a record a row
export const suppliers: { name: TextKey; itemName: TextKey; itemNamePlural: TextKey; records: readonly Supplier[] } = {
  name: 'SAMPLES.SUPPLIERS',
  itemName: 'SAMPLES.SUPPLIER',
  itemNamePlural: 'SAMPLES.SUPPLIERS',
  records: [
    { name: 'SAMPLES.FOLD_SONS', kind: 'print', link: 'https://example.org/fold', rate: 64, contract: true, notes: 'SAMPLES.BOXES_AND_LABELS_PROOFS_WITHIN_TWO' },
    { name: 'SAMPLES.INKWELL_PRESS', kind: 'print', link: 'https://example.org/inkwell', rate: 58, contract: true, notes: 'SAMPLES.BEST_ON_ROUGH_PAPER' },
    { name: 'SAMPLES.NORTHLIGHT_PHOTOGRAPHY', kind: 'photo', link: 'https://example.org/northlight', rate: 95, contract: false, notes: 'SAMPLES.BRINGS_HER_OWN_TABLES_AND_LAMPS' },
    { name: 'SAMPLES.SIGNS_BY_OKORO', kind: 'print', link: 'https://example.org/okoro', rate: 72, contract: false, notes: 'SAMPLES.PAINTS_BY_HAND_TOO' },
    { name: 'SAMPLES.SMALL_KILN', kind: 'design', link: 'https://example.org/kiln', rate: 49, contract: false, notes: 'SAMPLES.CUPS_FROM_50_PIECES' },
  ],
}

// biome-ignore format: a record a row
export const topics = {
  kestrel: { name: 'SAMPLES.KESTREL_WEEKLY', colorHex: '#fb7125' },
  printing: { name: 'SAMPLES.PRINTING', colorHex: '#0089d1' },
  work: { name: 'SAMPLES.HOW_WE_WORK', colorHex: '#34c77c' },
} satisfies Record<string, { name: TextKey; colorHex: string }>

// biome-ignore format: a record a row
export const notes: { name: TextKey; start: TextKey; records: readonly { title: TextKey; day: Day; topic: keyof typeof topics; text: TextKey; isMarkdown?: true }[] } = {
  name: 'SAMPLES.MEETING_NOTES',
  start: 'SAMPLES.WHAT_WE_DECIDED_AND_WHY_EACH',
  records: [
    { title: 'SAMPLES.KICK_OFF_WITH_KESTREL', day: -28, topic: 'kestrel', text: 'SAMPLES.THEY_WANT_TO_BE_KNOWN_FOR' },
    { title: 'SAMPLES.WHAT_THE_REGULARS_SAY', day: -19, topic: 'kestrel', text: 'SAMPLES.MOST_OF_THEM_BUY_BY_COLOUR' },
    { title: 'SAMPLES.WORDMARK_REVIEW', day: -2, topic: 'kestrel', text: 'SAMPLES.ROUND_THREE_GOES_TO_THE_CLIENT' },
    { title: 'SAMPLES.LABELS_TO_ORDER', day: -1, topic: 'printing', isMarkdown: true, text: 'SAMPLES.KRAFT_PAPER_WINS_THE_COLOURS_STAY' },
    { title: 'SAMPLES.PRINTERS_AND_PRICES', day: -12, topic: 'printing', text: 'SAMPLES.FOLD_SONS_IS_QUICK_INKWELL_PRESS' },
    { title: 'SAMPLES.NAMING_FILES', day: -26, topic: 'work', isMarkdown: true, text: 'SAMPLES.CLIENT_THING_ROUND_KESTREL_LABEL_3' },
    { title: 'SAMPLES.SHOWING_DRAFTS_TO_CLIENTS', day: -25, topic: 'work', text: 'SAMPLES.TWO_DRAFTS_NEVER_THREE_SAY_WHAT' },
    { title: 'SAMPLES.FRIDAYS', day: -24, topic: 'work', text: 'SAMPLES.NOBODY_MEETS_ON_FRIDAYS_WHOEVER_NEEDS' },
  ],
}
