import './field-settings.css'
import { fieldViewOf } from '#client/controls'
import { component, directive, type Observable, text } from '#client/core'
import { Icon, iconOf } from '#client/ui'
import type { Elementcategory } from '#shared/elements/element-categories'

interface TypePickerProps {
  types$: Observable<readonly Elementcategory[]>
  selected: Elementcategory
  onPick: (type: Elementcategory) => void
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
  return () => (
    <div class="tavrik-field-types" role="listbox" aria-label={text('ELEMENT_SETTINGS.TYPE')} ref={movesByArrows}>
      {types$.getValue().map(type => {
        const isSelected = type.id === selected$.getValue().id
        return (
          <button
            key={type.id}
            type="button"
            role="option"
            class="tavrik-field-type"
            aria-selected={isSelected}
            onClick={() => onPick(type)}
          >
            <TypeIcon type={type} />
            <span class="tavrik-field-type__main">
              <span class="tavrik-field-type__name">{text(type.translateId)}</span>
              <span class="ui-row__sub">{text(type.explanationTranslateId)}</span>
            </span>
            {isSelected && <Icon name="check" />}
          </button>
        )
      })}
    </div>
  )
})

export const iconOfType = ({ id }: Elementcategory) => iconOf(fieldViewOf({ elementcategory: id }).iconClassNames)

export const TypeIcon = ({ type }: { type: Elementcategory }) => {
  const icon = iconOfType(type)
  return <span class="tavrik-field-type__icon">{icon && <Icon name={icon} />}</span>
}
