/** Answers that are chosen from a few, and stand in a text field as one text. */
import type { ChoiceOption } from './controls'

/** The answer that people write themselves. */
export const customKey = 'CUSTOM'
const between = ', '

export interface Chosen {
  /** In the order in which they were chosen. */
  keys: readonly string[]
  custom: string
}

/** The options of which a text is made, each once. Undefined where it says something else. */
export function findChosenOptions(text: string, options: readonly ChoiceOption[]): ChoiceOption[] | undefined {
  if (!text) return []
  const whole = options.find(({ value }) => value === text)
  if (whole) return [whole]
  // Options can hold the sign between them, so there may be several ways to go on.
  const deadEnds = new Set<number>()
  function findFrom(start: number, left: number): ChoiceOption[] | undefined {
    if (!left || deadEnds.has(start)) return undefined
    for (const option of options) {
      const end = start + option.value.length
      if (!option.value || !text.startsWith(option.value, start)) continue
      if (end === text.length) return [option]
      const rest = text.startsWith(between, end) && findFrom(end + between.length, left - 1)
      if (rest) return [option, ...rest]
    }
    deadEnds.add(start)
    return undefined
  }
  const chosen = findFrom(0, options.length)
  return chosen && new Set(chosen).size === chosen.length ? chosen : undefined
}

/** Several choices are found again, also with an answer of their own among them. */
export function readChosen(text: string, options: readonly ChoiceOption[]): Chosen {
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

export const writeChosen = ({ keys, custom }: Chosen, options: readonly ChoiceOption[]): string =>
  keys
    .flatMap(key => (key === customKey ? custom : (options.find(option => option.key === key)?.value ?? [])))
    .filter(Boolean)
    .join(between)

export function toggleChoice({ keys, custom }: Chosen, key: string, isMultiple: boolean): Chosen {
  if (keys.includes(key)) return { keys: keys.filter(each => each !== key), custom }
  return { keys: isMultiple ? [...keys, key] : [key], custom }
}

/** Writing an own answer chooses it, and emptying it takes the choice back. */
export function changeCustom(chosen: Chosen, custom: string, isMultiple: boolean): Chosen {
  const isChosen = chosen.keys.includes(customKey)
  const next = { keys: chosen.keys, custom }
  return isChosen === Boolean(custom.trim()) ? next : toggleChoice(next, customKey, isMultiple)
}
