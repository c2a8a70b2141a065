/** How a template is written down: plain data, its texts by their keys. `content/` holds one file a category. */
import type { TemplateCover } from '#contract/templates'
import type { ListResourceType } from '#shared/constants/data-model/resources'
import type { TextKey } from '../texts'

/** Counted from the day on which somebody looks at the template. */
export type Day = number

type Labels = Readonly<Record<string, { name: TextKey; colorHex: string }>>
export const labels = (name: TextKey, options: Labels): FieldContent => ({ type: 'Categories', name, options })

/** Fields that every list of tasks has keep their role as name: `stage`, `dueDate`, `notes`, `workload`, `dependencies`. */
export type FieldContent =
  | { type: 'Categories'; name: TextKey; options: Labels }
  | { type: 'Number'; name: TextKey; format: 'euros' | 'integer' }
  /** A deadline that has passed is shown in red. */
  | { type: 'Date'; name: TextKey; isDeadline?: true }
  | { type: 'Checkbox' | 'Link' | 'Textfield'; name: TextKey }
  /** Entries of the list before, by their place there. */
  | { type: 'References'; name: TextKey; to: 'before' }

export interface EntryContent {
  /** A number is the same everywhere. */
  title: TextKey | number
  notes?: TextKey
  stage?: 'todo' | 'doing' | 'done'
  /** A day, or the first and the last. */
  due?: Day | readonly [from: Day, to: Day]
  /** The tasks before it, by their place. */
  after?: readonly number[]
  /** Comes back every week when it is done. */
  isWeekly?: true
  hours?: number
  steps?: readonly TextKey[]
  /** By the names of the fields: the option's, a day or two, a number, an address, a text. */
  is?: Readonly<Record<string, string | number | boolean | { text: TextKey } | readonly [Day, Day]>>
}

export interface ViewContent {
  type: 'KANBAN' | 'TABLE' | 'LIST' | 'CALENDAR' | 'GANTT' | 'WIKI'
  name: TextKey
  /** The columns of a board, the groups of a table. */
  by?: string
  sum?: string
}

export interface ListContent {
  name: TextKey
  resourceType: ListResourceType
  itemName?: TextKey
  itemNamePlural?: TextKey
  iconClassNames: string
  fields: Readonly<Record<string, FieldContent>>
  entries: readonly EntryContent[]
  /** The list opens with the first. */
  views: readonly [ViewContent, ...ViewContent[]]
  /** The field whose colours the entries take in calendars and timelines. */
  colorBy?: string
}

export interface TemplateContent {
  /** Stands in addresses, and is never given to another template. */
  number: number
  description: TextKey
  /** The first is the one whose colour it has. */
  categories: readonly [CategoryName, ...CategoryName[]]
  cover: TemplateCover
  color: string
  /** Of several lists, where it is a workspace. */
  name: TextKey
  lists: readonly [ListContent, ...ListContent[]]
}

// biome-ignore format: a record a row
export const categories = {
  projects: { number: 1, title: 'SAMPLES.PROJECTS', iconClassNames: 'ti ti-clipboard-list' },
  sales: { number: 2, title: 'SAMPLES.MARKETING_AND_SALES', iconClassNames: 'ti ti-speakerphone' },
  people: { number: 3, title: 'SAMPLES.TEAM_AND_OFFICE', iconClassNames: 'ti ti-users' },
  finance: { number: 4, title: 'SAMPLES.MONEY_AND_GOALS', iconClassNames: 'ti ti-receipt' },
} satisfies Record<string, { number: number; title: TextKey; iconClassNames: string }>
export type CategoryName = keyof typeof categories

type OneList = Omit<TemplateContent, 'lists' | 'name'> & ListContent
/** A template that is one list. */
export const template = ({ number, description, categories, cover, color, ...list }: OneList): TemplateContent => ({
  number,
  description,
  categories,
  cover,
  color,
  name: list.name,
  lists: [list],
})
