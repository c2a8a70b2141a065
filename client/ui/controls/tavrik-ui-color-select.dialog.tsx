import './color-picker.css'
import { text } from '#client/core'
import { categoryColors } from '#shared/formats/colors'
import { defineDialog } from '../dialog/dialog'
import { Icon } from '../icons/icon'
import { moveInGrid } from '../keys/move-in-grid'
import { tip } from '../marks/tooltip'
import { colorNames } from './color-names'

interface ColorSelectInput {
  selected?: string | null
  /** Also offers no colour at all: the result is then null. */
  nullable?: boolean
  /** Black and white too. */
  extendedPicker?: boolean
  /** Before those of the palette. */
  moreColors?: readonly string[]
}

/** The palette, beside the control that asks for a colour. The first press chooses. */
export const TavrikUiColorSelectDialog = defineDialog<ColorSelectInput, string | null>(
  'TavrikUiColorSelectDialog',
  { mode: 'dropdown', isForm: false },
  ({ selected$, nullable$, extendedPicker$, moreColors$ }, _, $dialog) => {
    const choose = (color: string | null) => void $dialog.finish(color)
    const draw = (color: string | null) => {
      const isSelected = color === (selected$.getValue() ?? null)
      const name = color ? text(`UI.COLOR.${colorNames[color as keyof typeof colorNames]}`) : text('UI.COLOR.NONE')
      return (
        <button
          key={color}
          type="button"
          class="ui-swatch"
          style={{ background: color ?? undefined }}
          aria-label={name}
          {...tip(name)}
          aria-pressed={isSelected}
          autofocus={isSelected}
          onClick={() => choose(color)}
        >
          {!color && <Icon name="circle-off" />}
        </button>
      )
    }
    return () => (
      <div role="toolbar" class="ui-swatches" aria-label={text('UI.COLOR.CHOOSE')} onKeyDown={moveInGrid}>
        {nullable$.getValue() && draw(null)}
        {moreColors$.getValue()?.map(draw)}
        {categoryColors
          .filter(({ showOnlyInExtendedPicker }) => !showOnlyInExtendedPicker || extendedPicker$.getValue())
          .map(({ colorHex }) => draw(colorHex))}
      </div>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikUiColorSelectDialog: typeof TavrikUiColorSelectDialog
  }
}
