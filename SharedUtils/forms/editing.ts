/** How a form changes while it is designed. Each change gives new pages, and none leaves a rule that points nowhere. */
import { type FilterTerm, getAllFilterTerms, mapFilterTerms } from '../filters/filter-tree'
import { placeBehind } from './changes'
import type { FormControl } from './controls'
import { controlsOf, type FormPage, type FormRule } from './pages'

export const changePage = (
  pages: readonly FormPage[],
  { key }: Pick<FormPage, 'key'>,
  change: (page: FormPage) => Partial<FormPage>,
): readonly FormPage[] => pages.map(page => (page.key === key ? { ...page, ...change(page) } : page))

/** Behind another one, else as the last. */
export const insertPage = (
  pages: readonly FormPage[],
  page: FormPage,
  behind?: Pick<FormPage, 'key'>,
): readonly FormPage[] =>
  pages.toSpliced((behind ? pages.findIndex(({ key }) => key === behind.key) : pages.length - 1) + 1, 0, page)

const isAbout =
  ({ key }: Pick<FormControl, 'key'>) =>
  ({ action }: FormRule) =>
    'targetControlKey' in action && action.targetControlKey === key

interface Drop {
  control: FormControl
  from: FormPage
  to: FormPage
  /** The question that it stands behind now; none: it is the first. */
  before: Pick<FormControl, 'key'> | undefined
}
/** Rules show and hide questions of their own page, so they come along. */
export function moveControl(pages: readonly FormPage[], { control, from, to, before }: Drop): readonly FormPage[] {
  const place = ({ controls }: FormPage) => placeBehind(controls, control, before?.key ?? null)
  if (from.key === to.key) return changePage(pages, to, page => ({ controls: place(page) }))
  const isMoved = isAbout(control)
  const moved = pages.find(({ key }) => key === from.key)?.conditionalLogic?.filter(isMoved) ?? []
  const left = changePage(pages, from, ({ controls, conditionalLogic }) => ({
    controls: controls.filter(({ key }) => key !== control.key),
    conditionalLogic: conditionalLogic?.filter(rule => !isMoved(rule)),
  }))
  return changePage(left, to, page => ({
    controls: place(page),
    conditionalLogic: [...(page.conditionalLogic ?? []), ...moved],
  }))
}

export const removeControl = (pages: readonly FormPage[], control: Pick<FormControl, 'key'>): readonly FormPage[] =>
  pages.map(page =>
    page.controls.some(({ key }) => key === control.key)
      ? {
          ...page,
          controls: page.controls.filter(({ key }) => key !== control.key),
          conditionalLogic: page.conditionalLogic?.filter(rule => !isAbout(control)(rule)),
        }
      : page,
  )

/** Whoever rewords an answer means the same one: rules that ask for it ask for its new words. */
export function followAnswers(
  pages: readonly FormPage[],
  { elementId, options = [] }: FormControl,
  { options: present = [] }: FormControl,
): readonly FormPage[] {
  const words = new Map(options.map(({ key, value }) => [value, present.find(other => other.key === key)?.value]))
  const follow = (term: FilterTerm): FilterTerm => {
    const text = term.elementId === elementId && words.get(term.text ?? '')
    return text ? { ...term, text } : term
  }
  const followIn = (rule: FormRule): FormRule => ({ ...rule, filter: mapFilterTerms(rule.filter, follow) })
  return pages.map(page =>
    page.conditionalLogic ? { ...page, conditionalLogic: page.conditionalLogic.map(followIn) } : page,
  )
}

/** Whether a rule of any page asks for the answer to this question, and to no other. */
export function isTested(pages: readonly FormPage[], { key, elementId }: FormControl): boolean {
  if (elementId === undefined) return false
  const hasOther = controlsOf(pages).some(other => other.key !== key && other.elementId === elementId)
  const terms = pages.flatMap(({ conditionalLogic = [] }) =>
    conditionalLogic.flatMap(({ filter }) => getAllFilterTerms(filter)),
  )
  return !hasOther && terms.some(term => term.elementId === elementId)
}
