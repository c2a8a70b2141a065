import './field-settings.css'
import { component, directive, type Observable, text } from '#client/core'
import { Icon, iconOf, movesAmong } from '#client/ui'
import type { ElementTypeOption } from './element-types'

interface TypePickerProps {
  types$: Observable<readonly ElementTypeOption[]>
  selected: ElementTypeOption
  onPick: (type: ElementTypeOption) => void
}

/** The types of fields, all at once. Arrows move, Enter picks. */
export const TypePicker = component<TypePickerProps>('tavrikElementTypePicker', (props, scope) => {
  const { types$, selected$, onPick } = props
  const moves = directive(movesAmong(scope, '[role=option]', { byLetter: true }), (element: HTMLElement) => {
    element.querySelector<HTMLElement>('[aria-selected=true]')?.focus({ preventScroll: true })
    return undefined
  })
  const renderOption = (option: ElementTypeOption) => {
    const isSelected = option.type === selected$.getValue().type
    return (
      <button
        key={option.type}
        type="button"
        role="option"
        class="tavrik-field-type"
        aria-selected={isSelected}
        onClick={() => onPick(option)}
      >
        <TypeIcon type={option} />
        <span class="tavrik-field-type__main">
          <span class="tavrik-field-type__name">{text(option.titleTranslateId)}</span>
          <span class="ui-row__sub">{text(option.descriptionTranslateId)}</span>
        </span>
        {isSelected && <Icon name="check" />}
      </button>
    )
  }
  return () => {
    const types = types$.getValue()
    const formulas = types.filter(({ buildFormula }) => buildFormula)
    return (
      <div class="tavrik-field-types" role="listbox" aria-label={text('ELEMENT_SETTINGS.TYPE')} ref={moves}>
        {types.filter(({ buildFormula }) => !buildFormula).map(renderOption)}
        {formulas.length > 0 && (
          <div class="tavrik-field-types__heading" aria-hidden="true">
            {text('ELEMENTCATEGORIES.FORMULA')}
          </div>
        )}
        {formulas.map(renderOption)}
      </div>
    )
  }
})

export const TypeIcon = ({ type }: { type: ElementTypeOption }) => {
  const icon = iconOf(type.iconClassNames)
  return <span class="tavrik-field-type__icon">{icon && <Icon name={icon} />}</span>
}
