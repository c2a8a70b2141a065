/**
 * What a question demands of its answer, and which questions somebody has been asked. The page says it while a form is
 * filled in, and the server asks it of whatever strangers send.
 */
import { omitBy } from 'es-toolkit'
import type { EntryValueTypes, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { isEmailAddress } from '#shared/text/email-address'
import type { FilterContext } from '../filters/context'
import { getAllFilterTerms } from '../filters/filter-tree'
import { answerTo, findNextStep, findVisibleControls, type Holds, isAnswered, openRules } from './answers'
import { findChosenOptions } from './choices'
import { type ControlTypeName, type FormControl, fieldTypeOf, isControlType, isShownInForm } from './controls'
import { controlsOf, type FormPage, type FormRule } from './pages'
import {
  type EmailProblem,
  findEmailProblem,
  findTextProblem,
  isEmptyText,
  type TestPattern,
  type TextProblem,
} from './texts'

export type AnswerProblem =
  TextProblem | EmailProblem | 'not-offered' | 'too-many' | 'too-small' | 'too-large' | 'wrong-order' | 'no-field'

type Read = <Key extends keyof EntryValueTypes>(key: Key) => EntryValueTypes[Key] | undefined
interface Demand {
  isAnswered(read: Read, control: FormControl): boolean
  /** Of an answer that is there. */
  findProblem?(read: Read, control: FormControl, test?: TestPattern): AnswerProblem | undefined
}

export const textTypeOf = ({ type, multiline, textType }: FormControl) =>
  (type === 'textInput' && multiline && textType) || 'plain'

const hasText = (read: Read) => Boolean(read('text')?.trim())
const isTooMany = (ids: readonly unknown[] | null | undefined, { multiple }: FormControl) =>
  !multiple && (ids?.length ?? 0) > 1 ? 'too-many' : undefined

/** Null: every answer will do, and none. */
const demands: Readonly<Record<ControlTypeName, Demand | null>> = {
  textInput: {
    isAnswered: (read, control) => !isEmptyText(read('text') ?? '', textTypeOf(control)),
    findProblem: (read, control, test) => findTextProblem(control, read('text') ?? '', textTypeOf(control), test),
  },
  emailInput: {
    isAnswered: hasText,
    findProblem: (read, control) => findEmailProblem(read('text') ?? '', control, isEmailAddress),
  },
  multipleChoiceTextInput: {
    isAnswered: hasText,
    findProblem(read, { options = [], allowCustomOption, multiple }) {
      if (allowCustomOption) return undefined
      const chosen = findChosenOptions(read('text') ?? '', options)
      if (!chosen) return 'not-offered'
      return chosen.length > 1 && !multiple ? 'too-many' : undefined
    },
  },
  numberInput: {
    isAnswered: read => typeof read('number') === 'number',
    findProblem(read, { min, max }) {
      const number = read('number') as number
      if (Number.isFinite(min) && number < (min as number)) return 'too-small'
      return Number.isFinite(max) && number > (max as number) ? 'too-large' : undefined
    },
  },
  dateInput: {
    isAnswered: (read, { showEndDate }) => Boolean(read('date') && (read('endDate') || !showEndDate)),
    findProblem(read, { required, showEndDate, showHasTime }) {
      const [start, end] = [read('date'), read('endDate')].map(date => Date.parse(date ?? ''))
      if (showEndDate && (start as number) > (end as number)) return 'wrong-order'
      // A booking without its hour would be taken for one of the whole day. One hour is good for two days, not for one.
      const lacksHour = read('hasTime') ? showEndDate && start === end : required
      return showHasTime && lacksHour ? 'missing' : undefined
    },
  },
  checkboxInput: { isAnswered: read => read('checked') === true },
  categoriesInput: {
    isAnswered: read => Boolean(read('categories')?.length),
    findProblem(read, control) {
      const ids = read('categories')
      const offered = control.element?.elementData?.predefinedCategories ?? []
      const isOffered = (id: number) => offered.some(category => category.id === id && !category.deprecated_at)
      return ids?.every(isOffered) === false ? 'not-offered' : isTooMany(ids, control)
    },
  },
  referencesInput: {
    isAnswered: read => Boolean(read('references')?.length),
    findProblem: (read, control) => isTooMany(read('references'), control),
  },
  fileInput: {
    isAnswered: read => Boolean(read('files')?.length),
    findProblem: (read, control) => isTooMany(read('files'), control),
  },
  drawingInput: { isAnswered: read => Boolean(read('files')?.length) },
  // Whoever has only the link of a form sees nobody whom they could choose.
  personsInput: null,
  textOutput: null,
}

/** `test` looks for a pattern in a text, where that must not take for ever. */
export function findAnswerProblem(
  control: FormControl,
  entry: NewEntry,
  test?: TestPattern,
): AnswerProblem | undefined {
  const demand = isControlType(control.type) ? demands[control.type] : undefined
  const read: Read = key => (entry as Record<string, unknown>)[`${control.element?.uuid ?? ''}_${key}`] as never
  if (!demand) return undefined
  if (demand.isAnswered(read, control)) return demand.findProblem?.(read, control, test)
  return control.required ? 'missing' : undefined
}

export interface FormProgress {
  done: number
  total: number
  requiredDone: number
  requiredTotal: number
}
/** What the form refuses does not count. */
export function countProgress(pages: readonly FormPage[], entry: NewEntry): FormProgress {
  const asked = controlsOf(pages).flatMap(control =>
    control.element
      ? [
          {
            required: control.required,
            isDone: isAnswered(answerTo(control.element, entry)) && !findAnswerProblem(control, entry),
          },
        ]
      : [],
  )
  const required = asked.filter(each => each.required)
  return {
    done: asked.filter(({ isDone }) => isDone).length,
    total: asked.length,
    requiredDone: required.filter(({ isDone }) => isDone).length,
    requiredTotal: required.length,
  }
}

const limits: Partial<Record<AnswerProblem, keyof FormControl>> = {
  'other-form': 'patternErrorMessage',
  'too-long': 'maxLength',
  'too-small': 'min',
  'too-large': 'max',
}
/** What the question says of such a problem: a number, or a sentence. */
export function limitOf(control: FormControl, problem: AnswerProblem): string {
  const name = limits[problem]
  return String((name && control[name]) ?? '')
}

/**
 * The questions that somebody with these answers has been asked for certain. A rule can ask for what is answered on a later
 * page: nobody knows any more whether it held when they came by, and whom it would have led elsewhere.
 */
function findAskedControls(pages: readonly FormPage[], holds: Holds): FormControl[] {
  const passed = new Set<FormPage>()
  const asked: FormControl[] = []
  /** How many questions of the pages that are still to come fill each field. */
  const later = new Map<unknown, number>()
  const count = (page: FormPage, step: number) => {
    for (const { elementId } of page.controls) later.set(elementId, (later.get(elementId) ?? 0) + step)
  }
  for (const each of pages) count(each, 1)
  const isOpen = ({ filter }: FormRule) => getAllFilterTerms(filter).some(({ elementId }) => later.get(elementId))
  let page = pages[0]
  while (page && !passed.has(page)) {
    passed.add(page)
    count(page, -1)
    const actions = (page.conditionalLogic ?? []).filter(isOpen).map(({ action }) => action)
    const isUncertain = ({ key }: FormControl) =>
      actions.some(action => 'targetControlKey' in action && action.targetControlKey === key)
    asked.push(...findVisibleControls(page, holds).filter(control => isShownInForm(control) && !isUncertain(control)))
    if (actions.some(({ type }) => type === 'pageTransition' || type === 'submitForm')) break
    const next = findNextStep(page, pages, holds)
    page = next.type === 'page' ? next.page : undefined
  }
  return asked
}

/** An answer that a form does not take. The answer itself is not named. */
export type WrongAnswer = {
  /** Of the question. */
  key: string
  title: string
  problem: AnswerProblem
  limit: string
}

interface CheckedAnswers {
  wrong: WrongAnswer[]
  /** What is to be stored. Wrong answers to what was not asked in the end are left out: nobody could mend them. */
  answers: NewEntry
}

export function checkAnswers(
  pages: readonly FormPage[],
  entry: NewEntry,
  { test, ...context }: Omit<FilterContext, 'listElementsByUuid'> & { test?: TestPattern } = {},
): CheckedAnswers {
  const fieldOf = ({ element }: FormControl) => (element as ListElement).uuid
  const isWithField = ({ element }: FormControl) => Boolean(element)
  // Where two ask for the same, the later one has had the last word.
  const asked = new Map(
    findAskedControls(pages, openRules(pages, entry, context))
      .filter(isWithField)
      .map(control => [fieldOf(control), control]),
  )
  const unasked = controlsOf(pages).filter(control => isWithField(control) && !asked.has(fieldOf(control)))
  const isRight = (control: FormControl) => !findAnswerProblem({ ...control, required: false }, entry, test)
  const right = new Set(unasked.filter(isRight).map(fieldOf))
  const dropped = new Set(unasked.map(fieldOf).filter(field => !right.has(field)))
  const textTypes = [...asked.values()].flatMap(control =>
    fieldTypeOf(control.type) === 'Textfield' && `${fieldOf(control)}_text` in entry
      ? [[`${fieldOf(control)}_textType`, textTypeOf(control)]]
      : [],
  )
  return {
    wrong: [...asked.values()].flatMap(control => {
      const problem = findAnswerProblem(control, entry, test)
      const title = control.title?.trim() || (control.element?.name ?? '')
      return problem ? { key: control.key, title, problem, limit: limitOf(control, problem) } : []
    }),
    answers: {
      ...omitBy(entry, (_, key) => dropped.has(String(key).split('_', 1)[0] as string)),
      ...Object.fromEntries(textTypes),
    },
  }
}
