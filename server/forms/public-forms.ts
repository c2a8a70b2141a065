/**
 * The forms of a list that strangers can fill in, and what people who may only write can put into such a list: whatever
 * action they name, only what the questions fill.
 */
import { omit, pick } from 'es-toolkit'
import type { AllId } from '#contract/define'
import type { ListEntry, NewEntry } from '#contract/entries'
import { hasAllId, type ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import { TavrikError } from '#shared/errors/errors'
import { getReferencedListIdFromElement } from '#shared/expressions/formulas'
import { type FileRule, findFileRules, findFilledIds } from '#shared/forms/accepted'
import { answerTo, isAnswered } from '#shared/forms/answers'
import { canReachEntries, type FormControl, findProblem } from '#shared/forms/controls'
import { checkAnswers, type WrongAnswer } from '#shared/forms/demands'
import { controlsOf, type FormPage, type FormSettings } from '#shared/forms/pages'
import type { TestPattern } from '#shared/forms/texts'
import { readArchivedElements } from '../elements/elements'
import { findRight, listTarget, permits, type ReadContext, type Right, requireRight } from '../rights/rights'
import type { Database } from '../runtime'
import { listViewTable } from '../views/records'
import { findForms, findIdsOfSubForms, readFormPages, readLateQuestions } from './asked'

const lateMs = 24 * 60 * 60 * 1000
const findLate = (settings: FormSettings, now: string) =>
  readLateQuestions(settings).filter(({ since }) => Date.parse(now) - Date.parse(String(since)) < lateMs)
/**
 * Whoever has a form open while one of its questions is taken out sends an answer to it all the same. For a day it still
 * comes into its field, as if it had been sent a moment earlier.
 */
export function rememberQuestions(
  database: Database,
  { listId, settings: before }: ListView,
  settings: ListView['settings'],
  now: string,
): ListView['settings'] {
  const [asked, asks] = [before, settings].map(each =>
    findFilledIds(readFormPages(database, { listId, settings: each })),
  ) as [ReadonlySet<number>, ReadonlySet<number>]
  const gone = [...asked].map(elementId => ({ elementId, since: now }))
  const late = [...findLate(before, now), ...gone].filter(({ elementId }) => !asks.has(elementId))
  return { ...omit(settings, ['lateQuestions']), ...(late.length > 0 && { lateQuestions: late }) }
}

/** The other list may have been archived since, or be closed to guests: that must not keep them from sending the rest. */
function demandPossible(from: ReadContext, control: FormControl): FormControl {
  const listId = control.required && control.element && getReferencedListIdFromElement(control.element)
  if (control.type !== 'referencesInput' || !listId) return control
  const right = findRight(from, listTarget(listId))
  return canReachEntries(control, permission => permits(right, permission)) ? control : { ...control, required: false }
}

function findFormsFor({ database }: ReadContext, right: Right, listId: number, formId?: AllId) {
  if (permits(right, 'getListEntries')) return undefined
  const forms = findForms(database, listId)
  const named = formId === undefined ? forms : forms.filter(form => hasAllId(form, formId))
  if (formId !== undefined && !named.length) throw new TavrikError('NOT_FOUND', 'There is no such form')
  // Somebody with a role of their own may write without a form.
  if (!named.length && right.provider) throw new TavrikError('FORBIDDEN', 'No form of this list takes answers')
  return named.length ? named : undefined
}
/** The pages of the named form, or of each where none is named. Undefined for whoever may put in anything. */
const findPagesOfForms = (from: ReadContext, ...place: [right: Right, listId: number, formId?: AllId]) =>
  findFormsFor(from, ...place)?.map(form =>
    readFormPages(from.database, form).map(page => ({
      ...page,
      controls: page.controls.map(control => demandPossible(from, control)),
    })),
  )
const findPages = (...given: Parameters<typeof findPagesOfForms>): readonly FormPage[] | undefined =>
  findPagesOfForms(...given)?.flat()

/** Whether the caller can fill this field. */
export function findFilled(
  from: ReadContext,
  right: Right,
  listId: number,
  formId?: AllId,
): ((element: Pick<ListElement, 'id'>) => boolean) | undefined {
  const pages = findPages(from, right, listId, formId)
  if (!pages) return undefined
  const now = new Date().toISOString()
  const forms = (formId !== undefined && findFormsFor(from, right, listId, formId)) || []
  const late = forms.flatMap(({ settings }) => findLate(settings, now)).map(({ elementId }) => elementId)
  const ids = new Set([...findFilledIds(pages), ...findIdsOfSubForms(from.database, listId), ...late])
  return ({ id }) => ids.has(id)
}

const ownKeys: readonly string[] = ['uuid']
/** Links can hold values for other fields, too: those are left out. */
export const pickFilled = (
  given: object,
  elements: readonly ListElement[],
  isFilled: (element: ListElement) => boolean,
): NewEntry => {
  const uuids = new Set(elements.filter(isFilled).map(({ uuid }) => uuid))
  const isTaken = (key: string) => ownKeys.includes(key) || uuids.has(key.slice(0, key.indexOf('_')))
  return Object.fromEntries(Object.entries(given).filter(([key]) => isTaken(key)))
}

interface Answers {
  /** The form that was sent. Without it the answers have to be right for any of them. */
  formId?: AllId | undefined
  /** The entry that they change. */
  before?: ListEntry | undefined
  test: TestPattern
}

/** The answers as they are to be stored. Refuses those that a question does not take, and what lacks an answer that it needs. */
export function takeAnswers(
  from: ReadContext,
  right: Right,
  listId: number,
  given: NewEntry,
  { formId, before, test }: Answers,
): NewEntry {
  const forms = findPagesOfForms(from, right, listId, formId)
  if (!forms) return given
  const isChanged = (pages: readonly FormPage[], { key }: WrongAnswer) =>
    controlsOf(pages).some(
      control => control.key === key && Object.keys(given).some(name => name.startsWith(`${control.element?.uuid}_`)),
    )
  const context = { currentUser: from.caller.user, test }
  const checked = forms.map(pages => {
    const { wrong, answers } = checkAnswers(pages, { ...before, ...given }, context)
    return { answers, wrong: before ? wrong.filter(each => isChanged(pages, each)) : wrong }
  })
  const { wrong, answers } = checked.find(each => !each.wrong.length) ?? (checked[0] as (typeof checked)[number])
  refuse(wrong)
  return before ? pick(answers, Object.keys(given) as never[]) : answers
}

function refuse(wrong: readonly WrongAnswer[]): void {
  if (!wrong.length) return
  const named = wrong.map(({ title, problem }) => `“${title}” (${problem})`).join(', ')
  throw new TavrikError('API_VALIDATION_FAILED', `The form does not take these answers: ${named}`, undefined, wrong)
}

/**
 * The field of a question may have been archived while somebody wrote their answer. It has no place then, and nobody
 * shall be thanked for what gets lost: whoever opens the form now can't fill it in, either.
 */
export function refuseAnswersWithoutField(
  { database }: ReadContext,
  listId: number,
  formId: AllId,
  given: NewEntry,
): void {
  const form = listViewTable.findAll(database, 'listId = ?', listId).find(view => hasAllId(view, formId))
  const questions = form ? controlsOf(readFormPages(database, form)).filter(isWithoutField) : []
  const fields = questions.length ? readArchivedElements(database, listId) : []
  refuse(
    questions.flatMap(({ key, title, elementId }) => {
      const field = fields.find(({ id }) => id === elementId)
      const answer = field && answerTo(field, given)
      if (!field || !isAnswered(answer) || answer === false) return []
      return { key, title: title?.trim() || field.name, problem: 'no-field', limit: '' } as const
    }),
  )
}
const isWithoutField = (control: FormControl) => findProblem(control) === 'field-gone'

/** What the caller can bring to a field; undefined for whoever may bring anything. Without a field: to the list itself. */
export function findUploadRules(
  from: ReadContext,
  listId: number,
  element?: Pick<ListElement, 'id'>,
): readonly FileRule[] | undefined {
  const pages = findPages(from, requireRight(from, listTarget(listId), 'getList'), listId)
  if (!pages) return undefined
  const rules = element ? findFileRules(pages, element.id) : []
  if (!rules.length) throw new TavrikError('FORBIDDEN', 'No form of this list asks for such a file')
  return rules
}
