import './field-input.css'
import { component } from '#client/core'
import type { FieldInputProps } from './field-view'
import { fieldViewOf } from './field-views'
import { ShownLater } from './later'

export interface SearchableFieldInputProps extends FieldInputProps {
  /** The value is one to look for: people count also after they have left the list. */
  isSearched?: boolean
}

/** Edits a value of any field without an entry. Types whose values nobody sets show nothing. */
export const FieldInput = component<SearchableFieldInputProps>('tavrikFieldInput', props => {
  const { element$, value$, onChange } = props
  return () => {
    const element = element$.getValue()
    const { Input } = fieldViewOf(element)
    if (!Input) return null
    const attributes = {
      element$,
      value$,
      onChange,
      label: props.label$.getValue(),
      placeholder: props.placeholder$.getValue(),
      autofocus: props.autofocus$.getValue(),
      isDisabled: props.isDisabled$.getValue(),
      isSearched: props.isSearched$.getValue(),
      list: props.list$.getValue(),
    }
    return <ShownLater key={element.elementcategory} of={{ open: Input }} attributes={attributes} />
  }
})
