import './field-settings.css'
import { component, directive, type Observable, text } from '#client/core'
import { Icon, iconOf } from '#client/ui'
import type { ElementTypeOption } from './element-types'

interface TypePickerProps {
  types$: Observable<readonly ElementTypeOption[]>
  selected: ElementTypeOption
  onPick: (type: ElementTypeOption) => void
}

const steps: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }

/** The types of fields, all at once. Arrows move, Enter picks. */
export const TypePicker = component<TypePickerProps>('tavrikElementTypePicker', (props, scope) => {
  const { types$, selected$, onPick } = props
  const movesByArrows = directive<HTMLElement>(element => {
    element.querySelector<HTMLElement>('[aria-selected=true]')?.focus({ preventScroll: true })
    return scope.listen<KeyboardEvent>(element, 'keydown', event => {
      const step = steps[event.key]
      if (!step) return
      event.preventDefault()
      const options = [...element.querySelectorAll<HTMLElement>('[role=option]')]
      const index = options.indexOf(document.activeElement as HTMLElement)
      options.at((index + step) % options.length)?.focus()
    })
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
      <div class="tavrik-field-types" role="listbox" aria-label={text('ELEMENT_SETTINGS.TYPE')} ref={movesByArrows}>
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
