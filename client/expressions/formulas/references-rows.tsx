/** The rows in which people say what is worked out from the entries that one refers to. All of them edit one node. */
import { omit } from 'es-toolkit'
import { Choice, fieldViewOf } from '#client/controls'
import { component, type Observable, type ObservableValue, peek, type Scope, text } from '#client/core'
import { DefaultListFilter, ListFilter } from '#client/filters'
import { Field, selectDialog } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { filterTermModi } from '#shared/constants/data-model/filters'
import { buildConstantExpression, getElementUUIDForEntryElementValueExpression } from '#shared/expressions/build'
import { getReferencedListIdFromElement, isEntryReferencesElement } from '#shared/expressions/formulas'
import { constantOf, type ExpressionNode } from '#shared/expressions/nodes'
import { type FilterTree, getAllFilterTerms, mapFilterTerms } from '#shared/filters/filter-tree'
import { isCategoriesElement, isNumberElement } from '../placeholder-service'
import {
  type CategoriesAggregation,
  categoriesAggregations,
  findNumberAggregation,
  type NumberAggregation,
  numberAggregations,
  withIteratee,
  withNumberAggregation,
  withReferences,
} from './aggregations'
import { followElements } from './follow-elements'

interface ReferencesProps {
  expression$: ObservableValue<ExpressionNode>
  /** The list whose field gets the formula. */
  listId$: Observable<number>
  isReadOnly?: boolean
}

/** The fields that such a node names, in its own list and in that of the entries to which it leads. */
export function followReferences(
  scope: Scope,
  { expression$, listId$ }: Pick<ReferencesProps, 'expression$' | 'listId$'>,
) {
  const given = peek(expression$)
  const nameIn = (expression: ExpressionNode, part: string) =>
    getElementUUIDForEntryElementValueExpression(expression[part] as ExpressionNode)
  const find = (elements: readonly ListElement[] | undefined, part: string) => {
    const uuid = nameIn(expression$.getValue(), part)
    return elements?.find(element => element.uuid === uuid)
  }
  const elements$ = followElements(scope, listId$)
  const referencesElement$ = scope.ComputedObservableValue(() => {
    const element = find(elements$.getValue(), 'references')
    return isEntryReferencesElement(element) ? element : undefined
  })
  const referencedListId$ = scope.ComputedObservableValue(() =>
    getReferencedListIdFromElement(referencesElement$.getValue()),
  )
  const referencedElements$ = followElements(scope, referencedListId$)
  return {
    elements$,
    referencesElement$,
    referencedListId$,
    referencedElements$,
    iterateeElement$: scope.ComputedObservableValue(() => find(referencedElements$.getValue(), 'iteratee')),
    /** Its field may be gone, or out of this user's sight. Who only renames the formula's field need not choose another. */
    isLeftAsItWas: (part: 'references' | 'iteratee') =>
      expression$.getValue() === given && nameIn(given, part) !== undefined,
  }
}
export type FollowedReferences = ReturnType<typeof followReferences>

interface ElementChoiceProps {
  label: string
  /** Undefined until they are there. */
  elements$: Observable<readonly ListElement[] | undefined>
  selected$: Observable<ListElement | undefined>
  onSelect: (element: ListElement) => void
  isReadOnly?: boolean
  /** The formula names one that is not among them, and nobody has changed it. */
  isLeftAsItWas: boolean
  /** Why there is nothing to choose from. */
  emptyHint: string
}

/** One field out of those that fit. It has to be chosen before the formula can be saved. */
const ElementChoice = component<ElementChoiceProps>('tavrikExpressionElementChoice', (props, scope) => {
  const { elements$, selected$, onSelect } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const opens = () =>
    selectDialog<ListElement>(
      dialogs,
      {
        title: peek(props.label$),
        options: peek(elements$) ?? [],
        initialOption: peek(selected$),
        key: 'uuid',
        displayKey: 'name',
        getIconClassNamesForOption: element => fieldViewOf(element).iconClassNames,
      },
      { mode: 'dropdown' },
    )
  return () => {
    const elements = elements$.getValue()
    const selected = selected$.getValue()
    const isUnseen = !selected && props.isLeftAsItWas$.getValue()
    return (
      <Field
        label={props.label$.getValue()}
        error={selected || isUnseen ? undefined : text('EXPRESSIONS.INVALID')}
        hint={elements?.length === 0 ? props.emptyHint$.getValue() : undefined}
      >
        <Choice opens={opens} onResult={onSelect} isDisabled={props.isReadOnly$.getValue() || !elements?.length}>
          {selected?.name ?? text(isUnseen ? 'EXPRESSION_PLACEHOLDER_INVALID_EXPRESSION_TITLE' : 'NO_SELECTION')}
        </Choice>
      </Field>
    )
  }
})

interface PartProps extends ReferencesProps {
  followed: FollowedReferences
}

/** `tavrikSelectEntryReferencesElementRow`: through which field the entries are reached. */
export const SelectEntryReferencesElementRow = component<PartProps>(
  'tavrikSelectEntryReferencesElementRow',
  (props, scope) => {
    const { expression$ } = props
    const { elements$, referencesElement$, referencedListId$, isLeftAsItWas } = peek(props.followed$)
    const selectable$ = scope.ComputedObservableValue(() => elements$.getValue()?.filter(isEntryReferencesElement))
    return () => (
      <ElementChoice
        label={text('EXPRESSIONS.REFERENCES')}
        elements$={selectable$}
        selected$={referencesElement$}
        onSelect={element => expression$.setValue(withReferences(peek(expression$), element, peek(referencedListId$)))}
        isReadOnly={props.isReadOnly$.getValue()}
        isLeftAsItWas={isLeftAsItWas('references')}
        emptyHint={text('EXPRESSIONS.NO_REFERENCES')}
      />
    )
  },
)

/** `tavrikSelectEntryReferencesFilterRow`: which of the entries count. */
export const SelectEntryReferencesFilterRow = component<PartProps>(
  'tavrikSelectEntryReferencesFilterRow',
  (props, scope) => {
    const { expression$ } = props
    const { referencedListId$, referencedElements$ } = peek(props.followed$)
    const dialogs = scope.service('TavrikUiDialogService')
    const stringify = scope.service('stringifyFilterTree')
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const { currentUser$ } = scope.service('AuthenticationService')
    const list$ = scope.ComputedObservableValue(() => allListsById$.getValue()[referencedListId$.getValue() ?? 0])
    const tree$ = scope.ComputedObservableValue(
      () => constantOf(expression$.getValue().filter) as FilterTree | undefined,
    )
    const words$ = scope.AsyncComputedObservableValue(
      [tree$, list$, referencedElements$],
      (filterTree, list, elements) => {
        const count = getAllFilterTerms(filterTree).length
        if (!count) return text('NO_SELECTION')
        if (!elements?.length) return text('FILTER_TERMS_COUNT', { count })
        return stringify({ filterTree: filterTree as never, list, elements })
      },
      '',
    )
    const take = (filter: ListFilter | undefined) => {
      if (!filter) return
      const expression = omit(peek(expression$), ['filter']) as ExpressionNode
      const tree = filter.getTotal() ? withoutMe(filter.buildFilterCriteria() as FilterTree) : undefined
      expression$.setValue(tree ? { ...expression, filter: buildConstantExpression(tree) } : expression)
    }
    /** The result is one for everybody: there is no other "me" than whoever chooses it. */
    const withoutMe = (filterTree: FilterTree) =>
      mapFilterTerms(filterTree, term =>
        term.modus === filterTermModi.CONTAINS_CURRENT_USER
          ? { ...term, modus: filterTermModi.CONTAINS, filterPersons: [peek(currentUser$)?.id ?? 0] }
          : term,
      )
    const isReady = () => Boolean(list$.getValue() && referencedElements$.getValue())
    function opens() {
      const list = peek(list$)
      const listElements = peek(referencedElements$) ?? []
      const filterTree = peek(tree$)
      if (!list) throw new Error('The list of the entries is not there')
      const currentUser = peek(currentUser$)
      const filter = filterTree
        ? ListFilter.deserializeFromJSON(
            { listId: list.id, userId: currentUser?.id, filterTree: filterTree as never },
            listElements,
          )
        : DefaultListFilter({ currentUser, list })
      return dialogs.createDialog(
        'SelectedFilterDialog',
        { list, listElements, filter, onFilterChanged: take, offerToSaveFilter: false },
        { mode: 'dropdown' },
      )
    }
    return () => (
      <Field label={text('EXPRESSIONS.FILTER')}>
        <Choice opens={opens} onResult={() => {}} isDisabled={props.isReadOnly$.getValue() || !isReady()}>
          <span class="ui-truncate">{words$.getValue()}</span>
        </Choice>
      </Field>
    )
  },
)

interface NumberReferencesProps extends ReferencesProps {
  /** Another field was chosen, whose numbers are taken. */
  onField?: (element: ListElement) => void
}

/** `tavrikNumberEntryReferencesAggregationSettings`: one number from all of them. */
export const NumberEntryReferencesAggregationSettings = component<NumberReferencesProps>(
  'tavrikNumberEntryReferencesAggregationSettings',
  (props, scope) => {
    const { expression$ } = props
    const followed = followReferences(scope, props)
    const dialogs = scope.service('TavrikUiDialogService')
    const numbers$ = scope.ComputedObservableValue(() =>
      followed.referencedElements$.getValue()?.filter(isNumberElement),
    )
    const number$ = scope.ComputedObservableValue(() => {
      const element = followed.iterateeElement$.getValue()
      return element && isNumberElement(element) ? element : undefined
    })
    const opens = () =>
      selectDialog<NumberAggregation>(
        dialogs,
        {
          titleTranslateId: 'ELEMENT_SETTINGS.AGGREGATION',
          options: numberAggregations,
          initialOption: findNumberAggregation(peek(expression$)),
          key: 'id',
          getTitleForOption: ({ title }) => text(title),
          getIconClassNamesForOption: ({ icon }) => icon,
        },
        { mode: 'dropdown' },
      )
    return () => {
      const isReadOnly = props.isReadOnly$.getValue()
      const selected = findNumberAggregation(expression$.getValue())
      const place = { expression$, listId$: props.listId$, followed, isReadOnly }
      return (
        <>
          <Field
            label={text('ELEMENT_SETTINGS.AGGREGATION')}
            error={selected ? undefined : text('EXPRESSIONS.INVALID')}
          >
            <Choice
              opens={opens}
              onResult={({ id }) => expression$.setValue(withNumberAggregation(peek(expression$), id))}
              isDisabled={isReadOnly}
            >
              {text(selected?.title ?? 'NO_SELECTION')}
            </Choice>
          </Field>
          <SelectEntryReferencesElementRow {...place} />
          {selected && selected.id !== 'count' && (
            <ElementChoice
              label={text('EXPRESSIONS.NUMBER_FIELD')}
              elements$={numbers$}
              selected$={number$}
              onSelect={element => {
                expression$.setValue(withIteratee(peek(expression$), element))
                props.onField?.(element)
              }}
              isReadOnly={isReadOnly}
              isLeftAsItWas={followed.isLeftAsItWas('iteratee')}
              emptyHint={text('EXPRESSIONS.NO_NUMBER_FIELD')}
            />
          )}
          <SelectEntryReferencesFilterRow {...place} />
        </>
      )
    }
  },
)

/** `tavrikCategoriesEntryReferencesAggregationSettings`: the labels of all of them. */
export const CategoriesEntryReferencesAggregationSettings = component<ReferencesProps>(
  'tavrikCategoriesEntryReferencesAggregationSettings',
  (props, scope) => {
    const { expression$ } = props
    const followed = followReferences(scope, props)
    const dialogs = scope.service('TavrikUiDialogService')
    const labels$ = scope.ComputedObservableValue(() =>
      followed.referencedElements$.getValue()?.filter(isCategoriesElement),
    )
    const label$ = scope.ComputedObservableValue(() => {
      const element = followed.iterateeElement$.getValue()
      return element && isCategoriesElement(element) ? element : undefined
    })
    const findAggregation = (expression: ExpressionNode) =>
      categoriesAggregations.find(({ operator }) => operator === constantOf(expression.operator))
    const opens = () =>
      selectDialog<CategoriesAggregation>(
        dialogs,
        {
          titleTranslateId: 'ELEMENT_SETTINGS.AGGREGATION',
          options: categoriesAggregations,
          initialOption: findAggregation(peek(expression$)),
          key: 'operator',
          getTitleForOption: ({ title }) => text(title),
          getSubTitleForOption: ({ explanation }) => text(explanation),
        },
        { mode: 'dropdown' },
      )
    return () => {
      const isReadOnly = props.isReadOnly$.getValue()
      const selected = findAggregation(expression$.getValue())
      const place = { expression$, listId$: props.listId$, followed, isReadOnly }
      return (
        <>
          <SelectEntryReferencesElementRow {...place} />
          <ElementChoice
            label={text('EXPRESSIONS.LABELS_FIELD')}
            elements$={labels$}
            selected$={label$}
            onSelect={element => expression$.setValue(withIteratee(peek(expression$), element))}
            isReadOnly={isReadOnly}
            isLeftAsItWas={followed.isLeftAsItWas('iteratee')}
            emptyHint={text('EXPRESSIONS.NO_LABELS_FIELD')}
          />
          <Field
            label={text('ELEMENT_SETTINGS.AGGREGATION')}
            error={selected ? undefined : text('EXPRESSIONS.INVALID')}
            hint={selected && text(selected.explanation)}
          >
            <Choice
              opens={opens}
              onResult={({ operator }) =>
                expression$.setValue({ ...peek(expression$), operator: buildConstantExpression(operator) })
              }
              isDisabled={isReadOnly}
            >
              {text(selected?.title ?? 'NO_SELECTION')}
            </Choice>
          </Field>
          <SelectEntryReferencesFilterRow {...place} />
        </>
      )
    }
  },
)
