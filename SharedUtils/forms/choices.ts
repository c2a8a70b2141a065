/** Answers that are chosen from a few, and stand in a text field as one text. */
import { sumBy, uniqBy } from 'es-toolkit'
import type { ChoiceOption } from './controls'

/** The answer that people write themselves. */
export const customKey = 'CUSTOM'
const between = ', '

export interface ChoiceAnswer {
  /** In the order in which they were chosen. */
  keys: readonly string[]
  custom: string
}

interface Step {
  /** Where the text goes on; absent at its end. */
  place?: number
  option?: ChoiceOption
  before?: Step
}
/** On the way to this step; undefined where one comes twice. */
function listOptions(last: Step): ChoiceOption[] | undefined {
  const chosen: ChoiceOption[] = []
  for (let step: Step | undefined = last; step?.option; step = step.before) chosen.unshift(step.option)
  return new Set(chosen).size === chosen.length ? chosen : undefined
}

/** The options of which a text is made, each once. Undefined where it says something else. */
export function findChosenOptions(text: string, options: readonly ChoiceOption[]): ChoiceOption[] | undefined {
  if (!text) return []
  const whole = options.find(({ value }) => value === text)
  if (whole) return [whole]
  const different = uniqBy(options, ({ value }) => value).filter(({ value }) => value)
  // Anybody can send a text of any length, and each option stands in it once.
  if (text.length > sumBy(different, ({ value }) => value.length + between.length)) return undefined
  // Options can hold the sign between them, so there may be several ways to go on.
  const seen = new Set<number>()
  const open: Step[] = [{ place: 0 }]
  for (let step = open.pop(); step; step = open.pop()) {
    if (step.place === undefined) return listOptions(step)
    if (seen.has(step.place)) continue
    seen.add(step.place)
    // The first option is tried first.
    for (const option of different.toReversed()) {
      const end = step.place + option.value.length
      if (!text.startsWith(option.value, step.place)) continue
      if (end === text.length) open.push({ option, before: step })
      else if (text.startsWith(between, end)) open.push({ place: end + between.length, option, before: step })
    }
  }
  return undefined
}

/** Several choices are found again, also with an answer of their own among them. */
export function readChosen(text: string, options: readonly ChoiceOption[]): ChoiceAnswer {
  const chosen = findChosenOptions(text, options)
  if (chosen) return { keys: chosen.map(({ key }) => key), custom: '' }
  const keys: string[] = []
  const others: string[] = []
  for (const part of text.split(between)) {
    const option = options.find(({ value, key }) => value === part && !keys.includes(key))
    if (option) keys.push(option.key)
    else if (others.push(part) === 1) keys.push(customKey)
  }
  const custom = others.join(between)
  // Options can hold the sign between answers themselves.
  return writeChosen({ keys, custom }, options) === text ? { keys, custom } : { keys: [customKey], custom: text }
}

export const writeChosen = ({ keys, custom }: ChoiceAnswer, options: readonly ChoiceOption[]): string =>
  keys
    .flatMap(key => (key === customKey ? custom : (options.find(option => option.key === key)?.value ?? [])))
    .filter(Boolean)
    .join(between)

export function toggleChoice({ keys, custom }: ChoiceAnswer, key: string, isMultiple: boolean): ChoiceAnswer {
  if (keys.includes(key)) return { keys: keys.filter(each => each !== key), custom }
  return { keys: isMultiple ? [...keys, key] : [key], custom }
}

/** Writing an own answer chooses it, and emptying it takes the choice back. */
export function changeCustom(chosen: ChoiceAnswer, custom: string, isMultiple: boolean): ChoiceAnswer {
  const isChosen = chosen.keys.includes(customKey)
  const next = { keys: chosen.keys, custom }
  return isChosen === Boolean(custom.trim()) ? next : toggleChoice(next, customKey, isMultiple)
}
