/** What is wrong with answers, in words. */
import { type Observable, text, writeWithName } from '#client/core'
import { writeNumber } from '#client/ui'
import type { NewEntry } from '#contract/entries'
import type { ErrorDetails } from '#shared/errors/errors'
import { type DecimalFormat, decimalFormats } from '#shared/formats/numbers'
import type { FormControl } from '#shared/forms/controls'
import { type AnswerProblem, findAnswerProblem, limitOf, type WrongAnswer } from '#shared/forms/demands'

const sentences: Readonly<Record<AnswerProblem, (limit: string, format: DecimalFormat) => string>> = {
  missing: () => text('FORM.ANSWER_MISSING'),
  'other-form': ownSentence => ownSentence || text('INPUT_DOES_NOT_MATCH_PATTERN'),
  'too-long': limit => writeWithName(text('CHARACTER_LIMIT'), limit),
  'no-address': () => text('FORM.EMAIL_INVALID'),
  'other-domain': () => text('EMAIL_DOMAIN_NOT_ALLOWED'),
  'not-offered': () => text('FORM.NOT_OFFERED'),
  'too-many': () => text('FORM.ONLY_ONE'),
  'too-small': (limit, format) => writeWithName(text('AGGREGATION_MODI.MIN'), writeNumber(Number(limit), format)),
  'too-large': (limit, format) => writeWithName(text('AGGREGATION_MODI.MAX'), writeNumber(Number(limit), format)),
  'wrong-order': () => text('INVALID_DATE_RANGE'),
  'no-field': () => text('FORM.INVALID.TEXT'),
}

/** What keeps the page from going on. `format`: for questions whose limits are numbers. */
export function findWrong(
  control$: Observable<FormControl>,
  entry$: Observable<NewEntry>,
  format: DecimalFormat = decimalFormats.DECIMAL_POINT,
): string | undefined {
  const control = control$.getValue()
  const entry = entry$.getValue()
  const problem = findAnswerProblem(control, entry)
  const read = (key: string) => (entry as Record<string, unknown>)[`${control.element?.uuid}_${key}`]
  const hasDays = control.type === 'dateInput' && read('date') && (read('endDate') || !control.showEndDate)
  if (problem === 'missing' && hasDays) return text('FORM.TIME_MISSING')
  return problem && sentences[problem](limitOf(control, problem), format)
}

const maxNamed = 3
/** A line for each. The page has found these answers right, so the form demands something else by now. */
export const describeRefused = (details: ErrorDetails, format: DecimalFormat): string =>
  [
    '',
    ...(details as readonly WrongAnswer[])
      .slice(0, maxNamed)
      .map(({ title, problem, limit }) => writeWithName(title, sentences[problem](limit, format))),
    text('FORM.CHANGED'),
  ].join('\n')
