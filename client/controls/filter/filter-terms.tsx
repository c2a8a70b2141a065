/** `tavrikFilterTerms`: the terms of a filter, each as a sentence in three columns: field, mode, value. */
import './filter-terms.css'
import { component, isTextField, nameInSentence, tavrikIsOnMobile, text } from '#client/core'
import { anyElement, type ListFilter, ListFilterOperators, type ListFilterTerm } from '#client/filters'
import { Button, type Dialog, DialogToggle, Icon, iconOf, selectDialog } from '#client/ui'
import type { List } from '#contract/lists'
import { fieldViewOf } from '../field-views'
import { SelectFilterModusDialog, type TermOption } from './choose-terms'
import { termEditors } from './editors'
import { removeFilterTerm, selectFilterModus, type TermEditorProps } from './term-changes'

interface FilterTermsProps {
  filter: ListFilter
  /** Says what its entries are called. */
  list?: Pick<List, 'itemName' | 'itemNamePlural'>
  /** Pickers become pages of the dialog with this key. */
  dialogContainerKey?: string
  /** Offers another field for a term on all of them. */
  chooseField: () => Dialog<TermOption>
  onField: (term: ListFilterTerm, option: TermOption) => void
}

export const FilterTerms = component<FilterTermsProps>(
  'tavrikFilterTerms',
  ({ filter$, list$, dialogContainerKey$, chooseField, onField }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')

    function chooseOperator() {
      const operators = Object.values(ListFilterOperators).map(operator => ({
        operator,
        key: operator.serverName,
        name: wordFor(operator.serverName),
      }))
      const present = filter$.getValue().termTree.operator.serverName
      const initialOption = operators.find(({ key }) => key === present)
      return selectDialog(
        dialogs,
        { options: operators, key: 'key', displayKey: 'name', initialOption, showSearch: false },
        { mode: 'dropdown' },
      )
    }
    function setOperator(operator: ListFilter['termTree']['operator']): void {
      const filter = filter$.getValue()
      if (filter.termTree.operator.serverName === operator.serverName) return
      filter.termTree.operator = operator
      filter.filterCriteriaChanged()
    }

    return () => {
      const filter = filter$.getValue()
      const { termTree, termCount } = filter
      const entries = nameInSentence(list$.getValue(), 2)
      return (
        <>
          <p class="tavrik-terms__lead">
            {text('FILTERS.SHOW_ENTRIES_THAT_MATCH', { entries })}
            <DialogToggle opens={chooseOperator} onResult={({ operator }) => setOperator(operator)}>
              <Button kind="quiet" class="tavrik-term__mode">
                {wordFor(termTree.operator.serverName)}
                <Icon name="chevron-down" />
              </Button>
            </DialogToggle>
            {text('FILTERS.OF_THESE')}
          </p>
          <ul class="tavrik-terms">
            {termTree.terms.map(term => (
              <Term
                key={term.id}
                filter={filter}
                term={term}
                canRemove={termCount > 1}
                chooseField={chooseField}
                onField={option => onField(term, option)}
                dialogContainerKey={dialogContainerKey$.getValue()}
              />
            ))}
          </ul>
        </>
      )
    }
  },
)

const wordFor = (operator: 'AND' | 'OR') => (operator === 'AND' ? text('FILTERS.ALL') : text('FILTERS.ANY'))

interface TermProps {
  filter: ListFilter
  term: ListFilterTerm
  canRemove: boolean
  dialogContainerKey?: string
  chooseField: () => Dialog<TermOption>
  onField: (option: TermOption) => void
}

const Term = component<TermProps>('tavrikFilterTerm', props => () => {
  const { filter$, term$, canRemove$, dialogContainerKey$, chooseField, onField } = props
  const filter = filter$.getValue()
  const term = term$.getValue()
  const isOnAll = term.element.id === anyElement.id
  const icon = isOnAll ? 'filter' : iconOf(fieldViewOf(term.element).iconClassNames)
  const name = (
    <>
      {icon && <Icon name={icon} />}
      <span class="ui-truncate" dir="auto">
        {term.element.name}
      </span>
    </>
  )
  return (
    <li class="tavrik-term">
      {isOnAll ? (
        <DialogToggle opens={chooseField} onResult={onField}>
          <Button kind="quiet" class="tavrik-term__field">
            {name}
            <Icon name="chevron-down" />
          </Button>
        </DialogToggle>
      ) : (
        <span class="tavrik-term__field">{name}</span>
      )}
      <TermModus filter={filter} term={term} />
      <TermValue filter={filter} term={term} dialogContainerKey={dialogContainerKey$.getValue()} />
      {canRemove$.getValue() && (
        <Button
          kind="quiet"
          icon="x"
          class="tavrik-term__remove"
          label={text('FILTERS.REMOVE_TERM', { name: term.element.name })}
          onPress={() => removeFilterTerm(filter, term)}
        />
      )}
    </li>
  )
})

interface PartProps {
  filter: ListFilter
  term: ListFilterTerm
}

/** Whoever has chosen "is greater than" types the number next. */
function goToValue(): void {
  const mode = document.activeElement
  const field = mode?.matches('.tavrik-term__mode') && mode.parentElement?.querySelector('.tavrik-term__value input')
  if (field instanceof HTMLInputElement && isTextField(field) && !tavrikIsOnMobile) field.focus()
}

/** How a term compares. Types that say so by their values alone have a word here, and no choice. */
export const TermModus = component<PartProps>('tavrikFilterTermModus', ({ filter$, term$ }, scope) => {
  const dialogs = scope.service('TavrikUiDialogService')
  return () => {
    const term = term$.getValue()
    const { modus, negated } = term
    if (!modus) return <span class="tavrik-term__mode">{text('FILTERS.IS_IN')}</span>
    return (
      <DialogToggle
        opens={() => SelectFilterModusDialog(dialogs, { filterTerm: term })}
        onResult={chosen => {
          selectFilterModus(filter$.getValue(), term, chosen.modus, chosen.negated)
          scope.after(0, goToValue)
        }}
      >
        <Button kind="quiet" class="tavrik-term__mode">
          {text(negated ? modus.negatedTranslateId : modus.translateId)}
          <Icon name="chevron-down" />
        </Button>
      </DialogToggle>
    )
  }
})

/** What it compares with. */
export const TermValue = component<TermEditorProps>('tavrikFilterTermValue', props => () => {
  const term = props.term$.getValue()
  const Editor = termEditors[term.elementcategory.name]
  return (
    <div class="tavrik-term__value">
      {term.modus?.serverName !== 'isEmpty' && (
        <Editor
          filter={props.filter$.getValue()}
          term={term}
          dialogContainerKey={props.dialogContainerKey$.getValue()}
          canWait={props.canWait$.getValue()}
        />
      )}
    </div>
  )
})
