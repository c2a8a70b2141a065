/**
 * What can stand on a page of a form: each question fills one field of the new entry. Data only; the page's side of a
 * type lies in `client/forms/controls/<type>`.
 */
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '../elements/element-categories'
import type { Permission } from '../people/roles'

export type TextType = 'plain' | 'html' | 'markdown'
/** `hidden` and `confirmationEmailOnly` are not shown while somebody fills the form in, and still carry their value. */
export type Visibility = 'visible' | 'hidden' | 'confirmationEmailOnly' | 'formOnly'
export const drawingToolsOfForms = ['clear', 'undoRedo', 'lineColorPicker', 'lineWidthSlider', 'brushPicker'] as const
export type DrawingToolOfForms = (typeof drawingToolsOfForms)[number]

export interface ChoiceOption {
  key: string
  title: string
  /** What is stored; always the title. */
  value: string
}

/** A question, or a text between questions. Besides the common settings each type has some of its own. */
export interface FormControl {
  key: string
  type: string
  /** The field that it fills. */
  elementId?: number
  /** Only while the form is shown, and never stored. Null when the list has the field no more. */
  element?: ListElement | null
  title?: string
  description?: string | null
  placeholder?: string | null
  required?: boolean
  multiple?: boolean
  readOnly?: boolean
  visibility?: Visibility

  multiline?: boolean
  textType?: TextType
  maxLength?: number | null
  pattern?: string | null
  patternErrorMessage?: string | null
  /** Of a checkbox a truth, of labels the uuids of categories. */
  defaultValue?: boolean | readonly string[]
  min?: number | null
  max?: number | null
  uiType?: 'number' | 'range'
  showHasTime?: boolean
  showEndDate?: boolean
  showDuration?: boolean
  showInlinePicker?: boolean
  text?: string
  /** In bytes. */
  maxFileSize?: number
  accept?: string | null
  allowDrawings?: boolean
  tools?: readonly DrawingToolOfForms[]
  options?: readonly ChoiceOption[]
  allowCustomOption?: boolean
  filterUUID?: string | null
  formViewUUID?: string | null
  allowSearch?: boolean
  allowCreation?: boolean
  hiddenListElementUuids?: readonly string[]
  validEmailDomains?: readonly string[]
  sendConfirmationEmail?: boolean
}

interface ControlType {
  /** In lists of types; those with the same number stand in the order of their names. */
  sortOrder: number
  /** The type of the field that it fills. What only shows something has none. */
  field?: FieldTypeName
  defaults: Omit<FormControl, 'key' | 'type'>
}

const megabyte = 1_000_000
export const usualFileSize = 2 * megabyte
/** Nobody sets a limit for drawings: one on a large screen has about a tenth of it. */
export const maxDrawingBytes = 10 * megabyte

export const controlTypes = {
  textInput: {
    sortOrder: 1,
    field: 'Textfield',
    defaults: { required: false, multiline: false, textType: 'plain' },
  },
  checkboxInput: { sortOrder: 2, field: 'Checkbox', defaults: { required: false, defaultValue: false } },
  numberInput: {
    sortOrder: 3,
    field: 'Number',
    defaults: { required: false, min: null, max: null, uiType: 'number' },
  },
  dateInput: {
    sortOrder: 4,
    field: 'Date',
    defaults: {
      required: false,
      showHasTime: false,
      showEndDate: false,
      showDuration: false,
      showInlinePicker: false,
    },
  },
  textOutput: { sortOrder: 4, defaults: {} },
  fileInput: {
    sortOrder: 5,
    field: 'Files',
    defaults: { required: false, multiple: false, maxFileSize: usualFileSize, allowDrawings: true },
  },
  drawingInput: {
    sortOrder: 5,
    field: 'Files',
    defaults: { required: false, tools: ['clear', 'undoRedo', 'lineColorPicker', 'lineWidthSlider'] },
  },
  multipleChoiceTextInput: {
    sortOrder: 6,
    field: 'Textfield',
    defaults: { required: false, multiple: false, options: [], allowCustomOption: false },
  },
  referencesInput: {
    sortOrder: 7,
    field: 'References',
    defaults: {
      required: false,
      filterUUID: null,
      formViewUUID: null,
      multiple: false,
      allowSearch: false,
      allowCreation: false,
      hiddenListElementUuids: [],
    },
  },
  emailInput: {
    sortOrder: 8,
    field: 'Textfield',
    defaults: { required: false, validEmailDomains: [], sendConfirmationEmail: false },
  },
  categoriesInput: { sortOrder: 9, field: 'Categories', defaults: { required: false, allowCreation: false } },
  personsInput: { sortOrder: 10, field: 'Persons', defaults: { required: false, multiple: false } },
} as const satisfies Record<string, ControlType>
export type ControlTypeName = keyof typeof controlTypes

export const isControlType = (type: string): type is ControlTypeName => Object.hasOwn(controlTypes, type)
const findType = (type: string): ControlType | undefined => (isControlType(type) ? controlTypes[type] : undefined)

/** The type of the field that such a control fills; undefined for what only shows something. */
export const fieldTypeOf = (type: string): FieldTypeName | undefined => findType(type)?.field
export const isInputControl = ({ type }: Pick<FormControl, 'type'>): boolean => fieldTypeOf(type) !== undefined
export const defaultsOf = (type: string): ControlType['defaults'] => findType(type)?.defaults ?? {}

/** In the order in which people choose from them. */
export const controlTypeNames = (Object.keys(controlTypes) as ControlTypeName[]).sort(
  (one, other) => controlTypes[one].sortOrder - controlTypes[other].sortOrder || (one < other ? -1 : 1),
)

/** Whether a control can fill this field. */
export const fillsField = (type: string, { elementcategory }: Pick<ListElement, 'elementcategory'>): boolean => {
  const field = fieldTypeOf(type)
  return field !== undefined && elementcategoriesByName[field].id === elementcategory
}

export type ControlProblem = 'no-field' | 'field-gone' | 'field-holds-one'
/** Why a form with this control can't be filled in. */
export function findProblem(control: FormControl): ControlProblem | undefined {
  if (!isInputControl(control)) return undefined
  if (control.elementId === undefined) return 'no-field'
  if (!control.element) return 'field-gone'
  return control.multiple && control.element.elementData?.multiple === false ? 'field-holds-one' : undefined
}

/** Whether a question for entries of another list can be answered by somebody with these rights there. */
export const canReachEntries = (
  { allowSearch, allowCreation, formViewUUID }: FormControl,
  may: (permission: Permission) => boolean,
): boolean =>
  (allowSearch === true && may('getListEntries')) ||
  (Boolean(allowCreation || formViewUUID) && may('createListEntries'))

export const isShownInForm = ({ visibility }: Pick<FormControl, 'visibility'>): boolean =>
  visibility !== 'hidden' && visibility !== 'confirmationEmailOnly'
export const isShownInMail = ({ visibility }: Pick<FormControl, 'visibility'>): boolean =>
  visibility !== 'hidden' && visibility !== 'formOnly'
