/** One rule of a page. It reads from the top as one sentence; its choices stand in columns. */
import { component, peek, text } from '#client/core'
import { findModus, getModiForElementcategory } from '#client/filters'
import { Button, Input, NumberInput, Select, type SelectOption } from '#client/ui'
import type { Category, ListElement } from '#contract/lists'
import { type FilterOperator, type FilterTermModus, filterTermModi } from '#shared/constants/data-model/filters'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { notationOfField } from '#shared/exchange/read-number'
import type { FilterTerm } from '#shared/filters/filter-tree'
import type { FormPage, FormRule, RuleAction } from '#shared/forms/pages'
import {
  type Condition,
  findControlOfTerm,
  findTestableControls,
  makeFilter,
  makeFirstTerm,
  makeTerm,
  operatorOf,
  readCondition,
  type TermValue,
  termsOf,
} from '#shared/forms/rules'
import { ruleActions } from './describe-rule'

interface RuleEditorProps {
  rule: FormRule
  page: FormPage
  pages: readonly FormPage[]
  onChange: (rule: FormRule) => void
  onRemove: () => void
}

const modiOf = ({ elementcategory }: ListElement) => getModiForElementcategory(elementcategoriesById[elementcategory])
export const firstModusOf = (element: ListElement): FilterTermModus =>
  modiOf(element)[0]?.serverName ?? filterTermModi.EQUALS

const nameOf = ({ title }: { title?: string }) => title || text('FORM_VIEW.UNTITLED')

export const RuleEditor = component<RuleEditorProps>('tavrikFormRuleEditor', props => {
  const { rule$, onChange, onRemove } = props
  const page = peek(props.page$)
  const pages = peek(props.pages$)
  const change = (changes: Partial<FormRule>) => onChange({ ...peek(rule$), ...changes })
  const setTerms = (terms: readonly FilterTerm[]) => change({ filter: makeFilter(operatorOf(peek(rule$)), terms) })
  const setTerm = (index: number, term: FilterTerm) => setTerms(termsOf(peek(rule$)).with(index, term))
  const setOperator = (operator: FilterOperator) => change({ filter: makeFilter(operator, termsOf(peek(rule$))) })
  const addTerm = () => {
    const term = makeFirstTerm(pages, page, firstModusOf)
    if (term) setTerms([...termsOf(peek(rule$)), term])
  }

  /** By the pages, where there are several. */
  const controlOptions = pages.flatMap(each =>
    findTestableControls([each]).map(control => ({ value: control.elementId, title: nameOf(control) })),
  )
  function chooseControl(index: number, elementId: number | undefined, before: Condition | undefined): void {
    const element = findControlOfTerm(pages, { elementId })?.element
    if (!element) return
    const keeps = before && modiOf(element).some(({ serverName }) => serverName === before.modus)
    const modus = keeps ? before.modus : firstModusOf(element)
    setTerm(index, makeTerm(element, { modus, negated: Boolean(keeps && before.negated), value: null }))
  }
  const modusOptions = (element: ListElement): SelectOption<string>[] =>
    [false, true].flatMap(negated =>
      modiOf(element).map(modus => ({
        value: `${modus.serverName} ${negated}`,
        title: text(negated ? modus.negatedTranslateId : modus.translateId),
      })),
    )

  function drawValue(index: number, element: ListElement, type: string, condition: Condition) {
    const set = (value: TermValue) => setTerm(index, makeTerm(element, { ...condition, value }))
    const label = text('FORM_RULE.VALUE')
    const choose = (options: readonly SelectOption<TermValue>[]) => (
      <Select
        label={label}
        value={condition.value}
        placeholder={text('FORM_RULE.CHOOSE')}
        options={options}
        onChange={set}
      />
    )
    if (findModus(condition.modus)?.alwaysActive) return <span />
    const name = elementcategoriesById[element.elementcategory].name
    if (name === 'Checkbox')
      return choose([
        { value: 'selected', title: text('FORM_RULE.TICKED') },
        { value: 'notSelected', title: text('FORM_RULE.NOT_TICKED') },
      ])
    if (name === 'Categories') {
      // An archived one stays only where the rule asks for it.
      const isOffered = ({ id, deprecated_at }: Category) => !deprecated_at || id === condition.value
      const categories = element.elementData?.predefinedCategories?.filter(isOffered) ?? []
      return choose(categories.flatMap(({ id, name }) => (id === undefined ? [] : { value: id, title: name })))
    }
    if (name === 'Number')
      return (
        <NumberInput
          label={label}
          value={condition.value as number | null}
          onChange={value => set(value)}
          {...notationOfField(element)}
        />
      )
    const options = findControlOfTerm(pages, { elementId: element.id })?.options
    if (type === 'multipleChoiceTextInput' && options?.length)
      return choose(options.map(({ title }) => ({ value: title, title })))
    return <Input label={label} value={String(condition.value ?? '')} onChange={value => set(value)} />
  }

  function drawTerm(term: FilterTerm, index: number) {
    const control = findControlOfTerm(pages, term)
    const element = control?.element
    const condition = element ? readCondition(term, element) : undefined
    return (
      <div class="tavrik-rule__line" key={index}>
        {index === 0 ? (
          <span>{text('FORM_RULE.IF')}</span>
        ) : (
          <Select
            label={text('FORM_RULE.OPERATOR')}
            value={operatorOf(rule$.getValue())}
            options={[
              { value: 'AND', title: text('FORM_RULE.AND') },
              { value: 'OR', title: text('FORM_RULE.OR') },
            ]}
            onChange={setOperator}
          />
        )}
        <Select
          label={text('FORM_RULE.QUESTION')}
          value={element?.id}
          placeholder={text('FORM_RULE.GONE')}
          options={controlOptions}
          onChange={elementId => chooseControl(index, elementId, condition)}
        />
        {element && condition ? (
          <>
            <Select
              label={text('FORM_RULE.COMPARISON')}
              value={`${condition.modus} ${condition.negated}`}
              options={modusOptions(element)}
              onChange={chosen => {
                const [modus, negated] = chosen.split(' ')
                const changed = { ...condition, modus: modus as FilterTermModus, negated: negated === 'true' }
                setTerm(index, makeTerm(element, changed))
              }}
            />
            {drawValue(index, element, control.type, condition)}
          </>
        ) : (
          <>
            <span />
            <span />
          </>
        )}
        <Button
          kind="quiet"
          icon="x"
          label={text('FORM_RULE.REMOVE_CONDITION')}
          disabled={termsOf(rule$.getValue()).length < 2}
          onPress={() => setTerms(termsOf(peek(rule$)).toSpliced(index, 1))}
        />
      </div>
    )
  }

  function drawTarget({ action }: FormRule) {
    const first = text('FORM_RULE.CHOOSE')
    const label = text('FORM_RULE.TARGET')
    if ('targetPageKey' in action)
      return (
        <Select
          label={label}
          value={action.targetPageKey}
          placeholder={first}
          options={pages.filter(({ key }) => key !== page.key).map(each => ({ value: each.key, title: nameOf(each) }))}
          onChange={targetPageKey => change({ action: { ...action, targetPageKey } })}
        />
      )
    if ('targetControlKey' in action)
      return (
        <Select
          label={label}
          value={action.targetControlKey}
          placeholder={first}
          options={page.controls.map(control => ({ value: control.key, title: nameOf(control) }))}
          onChange={targetControlKey => change({ action: { ...action, targetControlKey } })}
        />
      )
    return <span />
  }
  function chooseAction(type: RuleAction['type']): void {
    if (type === 'submitForm') change({ action: { type } })
    else if (type === 'pageTransition') change({ action: { type, targetPageKey: null } })
    else change({ action: { type, targetControlKey: null } })
  }

  return () => {
    const rule = rule$.getValue()
    return (
      <div class="tavrik-rule">
        {termsOf(rule).map(drawTerm)}
        <div class="tavrik-rule__line">
          <span />
          <Button kind="quiet" size="s" icon="plus" onPress={addTerm}>
            {text('FORM_RULE.ADD_CONDITION')}
          </Button>
        </div>
        <div class="tavrik-rule__line">
          <span>{text('FORM_RULE.THEN')}</span>
          <Select
            label={text('FORM_RULE.ACTION')}
            value={rule.action.type}
            options={(Object.keys(ruleActions) as RuleAction['type'][])
              // With one page there is nowhere to go.
              .filter(type => type !== 'pageTransition' || pages.length > 1 || rule.action.type === type)
              .map(value => ({ value, title: text(ruleActions[value].name) }))}
            onChange={chooseAction}
          />
          {drawTarget(rule)}
          <span class="tavrik-rule__remove">
            <Button kind="quiet" size="s" onPress={onRemove}>
              {text('FORM_RULE.REMOVE')}
            </Button>
          </span>
        </div>
      </div>
    )
  }
})
