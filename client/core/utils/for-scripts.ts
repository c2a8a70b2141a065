/** What only scripts from outside ask for, as `tavrikApi.utils`. */
import { placeCaretInField, selectTextOfContentEditableElement, type TextField } from './caret'
import { mapSeries } from './promises'

/** One step after the other. Answers with the result of the last one. */
export const waterfall = async (steps: readonly (() => unknown)[]): Promise<unknown> =>
  (await mapSeries(steps, step => step())).at(-1)

export const capitaliseFirstLetter = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)
export const normalizePath = (path: string): string => path.replace(/\/$/, '')
export const matchAll = (text: string, pattern: RegExp): RegExpMatchArray[] => [...text.matchAll(pattern)]

type Moment = Date | number | string
export const isSaturday = (date: Moment): boolean => new Date(date).getDay() === 6
export const isSunday = (date: Moment): boolean => new Date(date).getDay() === 0
/** Both ends belong to it. */
export const isDateBetweenMinMax = (date: Moment, minimum: Moment, maximum: Moment): boolean =>
  Number(new Date(date)) >= Number(new Date(minimum)) && Number(new Date(date)) <= Number(new Date(maximum))

/** Written without a value, as "true", or as its own name. */
export const isAttributeTruthy = (attributes: Readonly<Record<string, string | undefined>>, name: string): boolean =>
  ['', 'true', name].includes(attributes[name] ?? 'false')
export const selfOrClosest = (element: Element, selector?: string): Element | null =>
  selector ? element.closest(selector) : element
export const isElementDisplayed = (element: HTMLElement | null | undefined): boolean => Boolean(element?.offsetParent)

/** "click" becomes "click.menu", and nothing ".menu". */
export const getNamespaceEventsFn =
  (namespace: string) =>
  (events: string | readonly string[] = ''): string =>
    [events]
      .flat()
      .flatMap(names => names.split(' '))
      .map(name => `${name}.${namespace}`)
      .join(' ')

export function startPerformanceTest(name: string): <Result>(result: Result) => Result {
  const start = performance.now()
  return result => {
    console.log(name, performance.now() - start, result ? 'truthy' : 'falsy')
    return result
  }
}

export function placeCaretAtStartOfContentEditableElement(element: HTMLElement): void {
  element.focus()
  selectTextOfContentEditableElement(element)
  getSelection()?.collapseToStart()
}
export const placeCaretAtStartOfInputElement = (field: TextField): void => placeCaretInField(field, 0)
