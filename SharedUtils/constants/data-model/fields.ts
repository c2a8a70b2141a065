/** What fields can hold and become, and how entries depend on one another. */
import { type FieldTypeName, noStaticFields } from '../../elements/element-categories'
import type { ValueOf } from './value-of'

/** As a date field's default: the day, or with `hasTime` the moment, at which an entry is created. */
export const dateElementBusinessDataNow = 'now'

/** What a field may become, itself included. Null: it stays what it is. */
export const availableMigrations: { readonly [Name in FieldTypeName]: readonly FieldTypeName[] | null } = {
  Textfield: ['Textfield', 'Number', 'Date', 'Link', 'Checkbox', 'Categories', 'References'],
  Number: ['Textfield', 'Number', 'Date', 'Checkbox', 'Categories'],
  Date: ['Textfield', 'Number', 'Date'],
  Link: ['Textfield', 'Link', 'Categories'],
  Checkbox: ['Textfield', 'Number', 'Checkbox', 'Categories'],
  Categories: ['Textfield', 'Categories', 'References'],
  Formula: ['Textfield', 'Number', 'Formula'],
  Persons: ['Textfield', 'Categories', 'Persons', 'References'],
  Files: ['Textfield', 'Files'],
  References: ['Textfield', 'References'],
  Hierarchy: ['Hierarchy'],
  Subentries: null,
  Dependencies: null,
  ...noStaticFields,
}

/**
 * How an entry depends on another, in the order of the pickers; the first is the one to begin with.
 * The first letter is the dependent entry's start or finish, the second the other's. Titles name the other's first.
 */
export const dependencyTypes = {
  sf: {
    type: 'sf',
    iconClassNames: 'ti ti-gantt-sf',
    titleTranslateId: 'DEPENDENCIES.FINISH_TO_START',
    explanationTranslateId: 'DEPENDENCIES.START_TO_FINISH_EXPLANATION',
  },
  ss: {
    type: 'ss',
    iconClassNames: 'ti ti-gantt-ss',
    titleTranslateId: 'DEPENDENCIES.START_TO_START',
    explanationTranslateId: 'DEPENDENCIES.START_TO_START_EXPLANATION',
  },
  fs: {
    type: 'fs',
    iconClassNames: 'ti ti-gantt-fs',
    titleTranslateId: 'DEPENDENCIES.START_TO_FINISH',
    explanationTranslateId: 'DEPENDENCIES.FINISH_TO_START_EXPLANATION',
  },
  ff: {
    type: 'ff',
    iconClassNames: 'ti ti-gantt-ff',
    titleTranslateId: 'DEPENDENCIES.FINISH_TO_FINISH',
    explanationTranslateId: 'DEPENDENCIES.FINISH_TO_FINISH_EXPLANATION',
  },
} as const
export type DependencyType = keyof typeof dependencyTypes

/** The markup of a text. */
export const textTypes = { PLAIN: 'plain', HTML: 'html', MARKDOWN: 'markdown' } as const
export type TextType = ValueOf<typeof textTypes>

export const taskStatus = {
  completed: { id: 'completed', translateId: 'COMPLETED', colorLightTheme: '#34b107', colorDarkTheme: '#34b107' },
  upcoming: { id: 'upcoming', translateId: 'UPCOMING', colorLightTheme: '#007aff', colorDarkTheme: '#007aff' },
  dueToday: { id: 'dueToday', translateId: 'DUE_TODAY', colorLightTheme: '#f7c546', colorDarkTheme: '#f7c546' },
  overdue: { id: 'overdue', translateId: 'OVERDUE', colorLightTheme: '#e63b35', colorDarkTheme: '#e63b35' },
  unscheduled: {
    id: 'unscheduled',
    translateId: 'CALENDAR_VIEW.ENTRIES_PANEL.MODI.UNDATED',
    colorLightTheme: '#a74ab5',
    colorDarkTheme: '#a74ab5',
  },
} as const
export type TaskStatusId = keyof typeof taskStatus
