import './color-picker.css'
import { component, text } from '#client/core'
import { categoryColors } from '#shared/formats/colors'
import { tip } from '../marks/tooltip'
import { type BoundControl, type BoundInside, change } from './bound'

interface ColorPickerProps {
  label?: string
  /** Black and white too. */
  extendedPicker?: boolean
}

const firstColor = () => categoryColors[0]?.colorHex

/** A colour of the palette, as it is stored with categories and icons. */
export const ColorPicker = component<BoundInside<string | undefined> & ColorPickerProps>(
  'tavrikUiColorPicker',
  (props, scope) => {
    const { value$, label$, extendedPicker$ } = props
    const choose = async (toggleElement: HTMLElement) => {
      const input = { selected: value$.getValue() ?? firstColor(), extendedPicker: extendedPicker$.getValue() }
      const color = await scope
        .service('TavrikUiDialogService')
        .show('TavrikUiColorSelectDialog', input, { toggleElement })
      if (color) change(props, color)
    }
    return () => {
      const label = label$.getValue() ?? text('UI.COLOR.CHOOSE')
      return (
        <button
          type="button"
          class="tavrik-ui-color-picker ui-swatch"
          aria-label={label}
          {...tip(label)}
          aria-haspopup="dialog"
          style={{ background: value$.getValue() ?? firstColor() }}
          onClick={event => choose(event.currentTarget)}
        />
      )
    }
  },
) as BoundControl<string | undefined, ColorPickerProps>
