/**
 * What the settings of a form's view may hold. Whoever designs a form can also send a request of their own, and so store
 * anything: saving refuses what is no form, and reading leaves it out, since what is stored may be older than that.
 */
import { isPlainObject, mapValues, omit, pick, pickBy } from 'es-toolkit'
import { isFilterTree } from '../filters/check-tree'
import { asksForTags } from '../filters/filter-tree'
import { createUUID } from '../utils/random'
import type { ChoiceOption, FormControl } from './controls'
import type { FormPage, FormRule } from './pages'

/** Of one form. */
export const maxPagesAndControls = 5000
/** Of one question, such as its options. */
const maxMembers = 10_000

type Values = Readonly<Record<string, unknown>>
export const isText = (given: unknown): given is string => typeof given === 'string'
const isOption = (given: unknown) => {
  const { title, value } = (given ?? {}) as Partial<ChoiceOption>
  return isText(value) && (title == null || isText(title))
}

/** The members of each list that a question can have. */
const memberChecks: Readonly<Record<string, (member: unknown) => boolean>> = {
  options: isOption,
  tools: isText,
  validEmailDomains: isText,
  hiddenListElementUuids: isText,
} satisfies { [Name in keyof FormControl]?: unknown }
const listNames = Object.keys(memberChecks)
/** Of questions and pages. Numbers and truths are missing: whoever reads them bears any value. */
const textNames: readonly string[] = [
  'title',
  'description',
  'placeholder',
  'text',
  'pattern',
  'patternErrorMessage',
  'accept',
  'submitButtonText',
] satisfies (keyof FormControl | keyof FormPage)[]

const isRightText = (value: unknown, name: string) => value == null || isText(value) || !textNames.includes(name)
const areTextsRight = (values: Values) => Object.entries(values).every(([name, value]) => isRightText(value, name))

/** A question, with or without its key. */
export const isControl = (given: unknown): boolean =>
  isPlainObject(given) &&
  isText(given.type) &&
  areTextsRight(given) &&
  Object.entries(memberChecks).every(([name, isMember]) => {
    const members = given[name]
    return members == null || (Array.isArray(members) && members.length <= maxMembers && members.every(isMember))
  })
/** With or without its key. Guests have no tags that it could ask for. */
export const isRule = (given: unknown): boolean => {
  const { filter, action } = (given ?? {}) as Partial<FormRule>
  return isPlainObject(action) && isFilterTree(filter) && !asksForTags(filter)
}
/** Those of a page itself. */
export const arePageValues = (given: unknown): boolean => isPlainObject(given) && areTextsRight(given)

export const isPage = (given: unknown): given is FormPage => {
  const { controls, conditionalLogic } = (given ?? {}) as Partial<FormPage>
  return (
    arePageValues(given) &&
    Array.isArray(controls) &&
    controls.every(isControl) &&
    (conditionalLogic == null || (Array.isArray(conditionalLogic) && conditionalLogic.every(isRule)))
  )
}
export const countPagesAndControls = (pages: readonly FormPage[]): number =>
  pages.reduce((count, { controls }) => count + controls.length, pages.length)
export const arePages = (given: unknown): boolean =>
  Array.isArray(given) && given.every(isPage) && countPagesAndControls(given) <= maxPagesAndControls

const withKey = <Part extends object>(part: Part): Part => ({ key: createUUID(), ...part })
/** Whoever sends a form from elsewhere need not name its parts. By their keys pages lead to each other, and people change them. */
export const withKeys = (pages: readonly FormPage[]): readonly FormPage[] =>
  pages.map(({ controls, conditionalLogic, ...page }) =>
    withKey({
      ...page,
      controls: controls.map(withKey),
      ...(conditionalLogic && { conditionalLogic: conditionalLogic.map(withKey) }),
    }),
  )

function readControl(stored: Values): FormControl {
  const lists = pickBy(pick(stored, listNames), Array.isArray) as Readonly<Record<string, unknown[]>>
  return {
    ...pickBy(omit(stored, [...listNames, 'element']), isRightText),
    ...mapValues(lists, (members, name) => members.filter(member => memberChecks[name]?.(member))),
  } as unknown as FormControl
}
const listOf = (given: unknown): readonly unknown[] => (Array.isArray(given) ? given : [])

/** As far as people can fill them in. */
export const readStoredPages = (stored: unknown): readonly FormPage[] =>
  listOf(stored)
    .filter(page => isPlainObject(page))
    .map(
      ({ controls, conditionalLogic, ...page }) =>
        ({
          ...pickBy(page, isRightText),
          controls: listOf(controls).flatMap(control =>
            isPlainObject(control) && isText(control.type) ? readControl(control) : [],
          ),
          ...(conditionalLogic != null && { conditionalLogic: listOf(conditionalLogic).filter(isRule) }),
        }) as unknown as FormPage,
    )
