/** How a template is written down: plain data, in English and German. `content/` holds one file a category. */
import type { TemplateCover } from '#contract/templates'
import type { ListResourceType } from '#shared/constants/data-model/resources'
import type { Text } from '../sample/texts'

/** Counted from the day on which somebody looks at the template. */
export type Day = number

/** Fields that every list of tasks has keep their role as name: `stage`, `dueDate`, `notes`, `workload`, `dependencies`. */
export type FieldContent =
  | { type: 'Categories'; name: Text; options: Readonly<Record<string, { name: Text; colorHex: string }>> }
  | { type: 'Number'; name: Text; format: 'euros' | 'integer' }
  | { type: 'Date' | 'Checkbox' | 'Link' | 'Textfield'; name: Text }
  /** Entries of the list before, by their place there. */
  | { type: 'References'; name: Text; to: 'before' }

export interface EntryContent {
  title: Text
  notes?: Text
  stage?: 'todo' | 'doing' | 'done'
  /** A day, or the first and the last. */
  due?: Day | readonly [from: Day, to: Day]
  /** The tasks before it, by their place. */
  after?: readonly number[]
  /** Comes back every week when it is done. */
  isWeekly?: true
  hours?: number
  steps?: readonly Text[]
  /** By the names of the fields: the option's, a day or two, a number, an address, a text. */
  is?: Readonly<Record<string, string | number | boolean | Text | readonly [Day, Day]>>
}

export interface ViewContent {
  type: 'KANBAN' | 'TABLE' | 'LIST' | 'CALENDAR' | 'GANTT' | 'WIKI'
  name: Text
  /** The columns of a board, the groups of a table. */
  by?: string
  sum?: string
}

export interface ListContent {
  name: Text
  resourceType: ListResourceType
  itemName?: Text
  itemNamePlural?: Text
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
  description: Text
  /** The first is the one whose colour it has. */
  categories: readonly [CategoryName, ...CategoryName[]]
  cover: TemplateCover
  color: string
  /** Of several lists, where it is a workspace. */
  name: Text
  lists: readonly [ListContent, ...ListContent[]]
}

// biome-ignore format: a record a row
export const categories = {
  projects: { number: 1, title: ['Projects', 'Projekte'], iconClassNames: 'ti ti-clipboard-list' },
  sales: { number: 2, title: ['Marketing and sales', 'Marketing und Vertrieb'], iconClassNames: 'ti ti-speakerphone' },
  people: { number: 3, title: ['Team and office', 'Team und Büro'], iconClassNames: 'ti ti-users' },
  finance: { number: 4, title: ['Money and goals', 'Finanzen und Ziele'], iconClassNames: 'ti ti-receipt' },
} satisfies Record<string, { number: number; title: Text; iconClassNames: string }>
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
