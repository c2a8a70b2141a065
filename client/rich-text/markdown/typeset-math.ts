import './math.css'
import katex, { type KatexOptions } from 'katex'

/** What is wrong in a formula shows in its place. It can neither load anything nor grow over the page. */
const options: KatexOptions = {
  displayMode: true,
  output: 'html',
  throwOnError: false,
  strict: false,
  trust: false,
  maxSize: 30,
  maxExpand: 500,
}

export const typesetMath = (formula: string): string => katex.renderToString(formula, options)
/** The element bears the formula as its title. */
export const typesetInPlace = (element: HTMLElement): void => katex.render(element.title, element, options)
