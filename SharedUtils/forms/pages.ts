/** The pages of a form, as its view stores them and as they are shown. */
import type { List, ListElement } from '#contract/lists'
import type { FilterTree } from '../filters/filter-tree'
import type { CaptchaKey } from '../formats/captcha'
import { createUUID } from '../utils/random'
import {
  controlTypeNames,
  defaultsOf,
  type FormControl,
  isControlType,
  isInputControl,
  type TextType,
} from './controls'
import { isText, readStoredPages } from './stored'

export type RuleAction =
  | { type: 'pageTransition'; targetPageKey: string | null }
  | { type: 'submitForm' }
  | { type: 'showControl' | 'hideControl'; targetControlKey: string | null }

/** While the answers meet the filter, something happens. */
export interface FormRule {
  key: string
  filter: FilterTree
  action: RuleAction
}

export interface FormPage {
  key: string
  title: string
  text: string | null
  /** Without one the button says what it does. */
  submitButtonText: string | null
  /** Null: the next one in order, and the success page after the last one. */
  nextPageKey?: string | null
  /** Its button submits the form, also before the last page. */
  isSubmitPage?: boolean
  controls: readonly FormControl[]
  conditionalLogic?: readonly FormRule[]
}

export interface SuccessPage {
  title: string
  text: string
  textType?: TextType
  offerToRestartForm: boolean
  centered: boolean
}

export interface MailTemplate {
  title: string
  text: string
  textType: TextType
}

/** The settings of a view that is a form. Each may be absent. */
export interface FormSettings {
  pages?: readonly FormPage[]
  successPage?: Partial<SuccessPage>
  captcha?: CaptchaKey
  findDuplicates?: boolean
  /** Null: all fields that the form fills. */
  elementIdsForDuplicateCheck?: readonly number[] | null
  showProgress?: boolean
  hideBranding?: boolean
  showNumberingForControls?: boolean
  /** Whom the server tells of each submission. One alone may stand there as a text. */
  confirmationEmail?: string | readonly string[]
  /** Who has named them: they get answers as long as this person may read them. The server sees to it. */
  mailsBy?: number
  confirmationEmailTemplate?: Partial<MailTemplate>
  /** The fields of those that were taken out lately. The server sees to it. */
  lateQuestions?: readonly { elementId: number; since: string }[]
}

/** What a new page or question is called, in the language of whoever makes it. */
export type FormWord = 'NEW_PAGE' | 'THANK_YOU' | 'FORM_SUBMIT_SUCCESS' | 'FORM.FIRST_QUESTION'
export type ReadWord = (word: FormWord) => string

export const makePage = (read: ReadWord, given: Partial<FormPage> = {}): FormPage => ({
  key: createUUID(),
  title: read('NEW_PAGE'),
  text: '',
  submitButtonText: null,
  controls: [],
  ...given,
})

export const makeControl = (type: string, given: Partial<FormControl> = {}): FormControl => {
  if (!isControlType(type)) throw new Error(`Unknown control type: ${type}. There are ${controlTypeNames.join(', ')}`)
  return { ...defaultsOf(type), key: createUUID(), ...given, type }
}

export const readSuccessPage = (stored: Partial<SuccessPage> | null | undefined, read: ReadWord): SuccessPage => ({
  ...stored,
  title: isText(stored?.title) ? stored.title : read('THANK_YOU'),
  text: isText(stored?.text) ? stored.text : read('FORM_SUBMIT_SUCCESS'),
  offerToRestartForm: stored?.offerToRestartForm === true,
  centered: stored?.centered !== false,
})

interface Input {
  settings: object | null | undefined
  list: Pick<List, 'id' | 'name'>
  listElements: readonly ListElement[]
}

const firstPageKey = 'default-page--'
/** A form that nobody has designed yet asks for what its entries are called by. */
function makeFirstPage({ list, listElements }: Input, read: ReadWord): FormPage {
  const element = listElements.find(({ isPrimary }) => isPrimary)
  const control = makeControl('textInput', {
    // The same each time that it is read: nobody loses what they type.
    key: `default-control--${list.id}`,
    title: element?.name || read('FORM.FIRST_QUESTION'),
    required: true,
    elementId: element?.id,
    element: element ?? null,
  })
  return makePage(read, { key: `${firstPageKey}${list.id}`, title: list.name, text: null, controls: [control] })
}

/** Each control with its field, and with what its type has by default. */
export function readPages(given: Input, read: ReadWord): readonly FormPage[] {
  const pages = readStoredPages((given.settings as FormSettings | null | undefined)?.pages)
  if (pages.length === 0) return [makeFirstPage(given, read)]
  const elements = new Map(given.listElements.map(element => [element.id, element]))
  return pages.map(page => ({
    ...page,
    title: page.title ?? given.list.name,
    controls: page.controls.map(control => ({
      ...defaultsOf(control.type),
      ...control,
      ...(control.elementId !== undefined && { element: elements.get(control.elementId) ?? null }),
    })),
  }))
}

/** As the view stores them. */
export const toStoredPages = (pages: readonly FormPage[]): readonly FormPage[] =>
  pages.map(page => ({ ...page, controls: page.controls.map(({ element: _, ...control }) => control) }))

/**
 * What a form that nobody has designed yet is stored as. Its heading stays the name of the list until somebody changes it:
 * a copy for another day must not bear the first one's date.
 */
export const toFirstStoredPages = (pages: readonly FormPage[]): readonly FormPage[] =>
  pages.map(page => (page.key.startsWith(firstPageKey) ? { ...page, title: null as never } : page))

export const controlsOf = (pages: readonly FormPage[]): FormControl[] => pages.flatMap(({ controls }) => controls)

/** The fields that the form fills, each once. */
export const elementsOf = (pages: readonly FormPage[]): ListElement[] => [
  ...new Map(controlsOf(pages).flatMap(({ element }) => (element ? [[element.id, element]] : []))).values(),
]

/** By the key of the control: "3. " before its title. */
export function numberControls(pages: readonly FormPage[], isNumbered: boolean | undefined): Record<string, string> {
  const inputs = isNumbered ? controlsOf(pages).filter(isInputControl) : []
  return Object.fromEntries(inputs.map(({ key }, index) => [key, `${index + 1}. `]))
}

/** Those that lead to this one: it can't go while they do. */
export const findPagesLeadingTo = ({ key }: FormPage, pages: readonly FormPage[]): FormPage[] =>
  pages.filter(
    page =>
      page.key !== key &&
      (page.nextPageKey === key ||
        page.conditionalLogic?.some(({ action }) => action.type === 'pageTransition' && action.targetPageKey === key)),
  )

export const isLastOf = (pages: readonly FormPage[], { key }: FormPage): boolean => pages.at(-1)?.key === key
