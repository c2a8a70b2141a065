/** A rule as one sentence: "If Needs contains Packaging, show How many products?". */
import type { ComponentChildren } from 'preact'
import { type TextKey, text } from '#client/core'
import { findModus } from '#client/filters'
import type { FilterTerm } from '#shared/filters/filter-tree'
import { controlsOf, type FormPage, type FormRule } from '#shared/forms/pages'
import { findControlOfTerm, operatorOf, readCondition, termsOf } from '#shared/forms/rules'

export const ruleActions = {
  pageTransition: { name: 'FORM_RULE.GO_TO', says: 'FORM_RULE.THEN_GO_TO' },
  submitForm: { name: 'FORM_RULE.SUBMIT', says: 'FORM_RULE.THEN_SUBMIT' },
  showControl: { name: 'FORM_RULE.SHOW', says: 'FORM_RULE.THEN_SHOW' },
  hideControl: { name: 'FORM_RULE.HIDE', says: 'FORM_RULE.THEN_HIDE' },
} as const satisfies Record<FormRule['action']['type'], { name: TextKey; says: TextKey }>

const untitled = () => text('FORM_VIEW.UNTITLED')

function describeTerm(term: FilterTerm, pages: readonly FormPage[]): ComponentChildren {
  const control = findControlOfTerm(pages, term)
  if (!control?.element) return <b>{text('FORM_RULE.GONE')}</b>
  const { modus, negated, value } = readCondition(term, control.element)
  const mode = findModus(modus)
  const category = control.element.elementData?.predefinedCategories?.find(({ id }) => id === value)
  const name = <b dir="auto">{control.title || untitled()}</b>
  // Nothing is "exactly ticked".
  if (value === 'selected' || value === 'notSelected')
    return (
      <>
        {name}: <b>{text((value === 'selected') !== negated ? 'FORM_RULE.TICKED' : 'FORM_RULE.NOT_TICKED')}</b>
      </>
    )
  const words = category?.name ?? value
  return (
    <>
      {name} {mode && text(negated ? mode.negatedTranslateId : mode.translateId)}
      {!mode?.alwaysActive && (
        <>
          {' '}
          <b dir="auto">{words ?? '…'}</b>
        </>
      )}
    </>
  )
}

export function describeRule(rule: FormRule, pages: readonly FormPage[]): ComponentChildren {
  const { action } = rule
  const target =
    'targetPageKey' in action
      ? pages.find(({ key }) => key === action.targetPageKey)
      : 'targetControlKey' in action && controlsOf(pages).find(({ key }) => key === action.targetControlKey)
  return (
    <>
      {text('FORM_RULE.IF')}{' '}
      {termsOf(rule).map((term, index) => (
        <span key={index}>
          {index > 0 && ` ${text(operatorOf(rule) === 'OR' ? 'FORM_RULE.OR' : 'FORM_RULE.AND')} `}
          {describeTerm(term, pages)}
        </span>
      ))}
      , {text(ruleActions[action.type].says)}
      {action.type !== 'submitForm' && (
        <>
          {' '}
          <b dir="auto">{target ? target.title || untitled() : '…'}</b>
        </>
      )}
    </>
  )
}
