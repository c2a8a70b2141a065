/** Terms that compare with people or entries. */
import { component, type Observable, ObservableValue, peek } from '#client/core'
import { faceOf, Person } from '#client/ui'
import type { PublicUser } from '#contract/accounts'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { FieldInput } from '../../field-input'
import type { FieldValue } from '../../field-view'
import { setTermValues, type TermEditorProps } from '../term-changes'

/** A filter may ask for several, also where the field holds one. */
const asMultiple = (element: ListElement, type = element.elementcategory): ListElement => ({
  ...element,
  elementcategory: type,
  elementData: { ...element.elementData, multiple: true },
})

export const PersonsFilter = component<TermEditorProps>('mobrinUiPersonsFilter', ({ filter$, term$ }, scope) => {
  const element$ = scope.ComputedObservableValue(() =>
    asMultiple(term$.getValue().element as ListElement, elementcategoriesByName.Persons.id),
  )
  const value$ = ObservableValue<FieldValue>({ persons: [...(peek(term$).filterPersons ?? [])] })
  const set = ({ persons }: FieldValue) =>
    setTermValues(
      { filter: peek(filter$), term: peek(term$) },
      { filterPersons: persons ?? [] },
      Boolean(persons?.length),
    )
  const { currentUser$ } = scope.service('AuthenticationService')
  return () => {
    const user = currentUser$.getValue()
    if (term$.getValue().modus?.serverName === 'containsCurrentUser')
      return user && <Person {...faceOf(user as PublicUser)} />
    return <FieldInput element$={element$} value$={value$} onChange={set} isSearched />
  }
})

export const ReferencesFilter = component<TermEditorProps>('mobrinUiReferencesFilter', ({ filter$, term$ }, scope) => {
  const element$: Observable<ListElement> = scope.ComputedObservableValue(() =>
    asMultiple(term$.getValue().element as ListElement),
  )
  const value$ = ObservableValue<FieldValue>({ references: [...(peek(term$).filterReferences ?? [])] })
  const set = ({ references }: FieldValue) =>
    setTermValues(
      { filter: peek(filter$), term: peek(term$) },
      { filterReferences: references ?? [] },
      Boolean(references?.length),
    )
  return () => <FieldInput element$={element$} value$={value$} onChange={set} />
})
