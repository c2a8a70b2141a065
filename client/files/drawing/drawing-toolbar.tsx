import './drawing.css'
import { Fragment } from 'preact'
import { component, type Observable, peek, text } from '#client/core'
import { Button, type MenuItems, MenuToggle, NumberInput, Slider } from '#client/ui'
import type { DrawingLogic } from './drawing-logic'

/** A group goes to the next line as a whole. */
const groups = [
  ['modes'],
  ['size', 'clear'],
  ['undoRedo'],
  ['insertText', 'insertImage', 'removeActiveObject'],
  ['brushPicker', 'lineColorPicker', 'textColorPicker', 'lineWidthSlider'],
] as const
export type DrawingTool = (typeof groups)[number][number]

interface DrawingToolbarProps {
  drawingLogic: DrawingLogic
  /** Only these, or all but those in `hide`. */
  show$?: Observable<readonly DrawingTool[]>
  hide$?: Observable<readonly DrawingTool[]>
}

/** A slider from 0 to 100 for widths that grow by what they are: thin lines differ by a pixel, thick ones by many. */
export const widthAt = (value: number, min: number, max: number): number =>
  Math.exp(Math.log(min) + (value * (Math.log(max) - Math.log(min))) / 100)
export const valueOfWidth = (width: number, min: number, max: number): number =>
  ((Math.log(width) - Math.log(min)) * 100) / (Math.log(max) - Math.log(min))

export const DrawingToolbar = component<DrawingToolbarProps>(
  'tavrikUiDrawingToolbar',
  ({ drawingLogic$, show$, hide$ }, scope) => {
    const logic = peek(drawingLogic$)
    const { minLineWidth: min, maxLineWidth: max } = logic
    const dialogs = scope.service('TavrikUiDialogService')
    const isShown = (tool: DrawingTool) => show$.getValue()?.includes(tool) ?? !hide$.getValue()?.includes(tool)

    async function insertImage(): Promise<void> {
      const prompted = scope.service('TavrikConfirmService').prompt({
        text: text('RICH_TEXT_EDITOR.ADD_IMAGE.URL_LABEL'),
        inputPlaceholder: text('RICH_TEXT_EDITOR.ADD_LINK.URL_PLACEHOLDER'),
      })
      const url = await prompted.catch(() => '')
      if (url) await logic.insertImageFromUrl(url).catch(() => {})
    }
    async function pickColor(
      { currentTarget }: MouseEvent,
      selected: string,
      take: (color: string) => void,
    ): Promise<void> {
      const color = await dialogs.show(
        'TavrikUiColorSelectDialog',
        { selected, extendedPicker: true },
        { toggleElement: currentTarget as Element },
      )
      if (color) take(color)
    }
    const brushItems = (): MenuItems =>
      logic.brushOptions.map(option => ({
        title: text(option.name),
        isSelected: option.id === logic.brush$.getValue().id,
        onPress: () => logic.brush$.setValue(option),
      }))
    const swatch = (label: string, color: string, take: (color: string) => void) => (
      <Button kind="quiet" label={label} onPress={event => void pickColor(event, color, take)}>
        <span class="tavrik-drawing__swatch" style={{ background: color }} />
      </Button>
    )

    const draw: Record<DrawingTool, () => unknown> = {
      modes: () =>
        logic.modi.map(({ id, name, icon }) => (
          <Button
            key={id}
            kind="quiet"
            icon={icon}
            label={text(name)}
            aria-pressed={logic.mode$.getValue() === id}
            onPress={() => logic.mode$.setValue(id)}
          />
        )),
      size: () => (
        <span class="tavrik-drawing__size">
          <NumberInput label={text('FILES.DRAWING.WIDTH')} value$={logic.canvasWidth$ as never} min={10} max={8192} />
          ×
          <NumberInput label={text('FILES.DRAWING.HEIGHT')} value$={logic.canvasHeight$ as never} min={10} max={8192} />
        </span>
      ),
      clear: () => (
        <Button kind="quiet" icon="clear-all" label={text('FILES.DRAWING.CLEAR')} onPress={logic.clearCanvas} />
      ),
      undoRedo: () => (
        <>
          <Button
            kind="quiet"
            icon="arrow-back-up"
            label={text('BUTTONS.UNDO')}
            repeats
            disabled={!logic.hasContent$.getValue()}
            onPress={logic.undo}
          />
          <Button
            kind="quiet"
            icon="arrow-forward-up"
            label={text('BUTTONS.REDO')}
            repeats
            disabled={!logic.canRedo$.getValue()}
            onPress={logic.redo}
          />
        </>
      ),
      insertText: () => (
        <Button
          kind="quiet"
          icon="text-size"
          label={text('FILES.DRAWING.INSERT_TEXT')}
          onPress={() => logic.insertText()}
        />
      ),
      insertImage: () => (
        <Button
          kind="quiet"
          icon="photo-plus"
          label={text('FILES.DRAWING.INSERT_IMAGE')}
          onPress={() => void insertImage()}
        />
      ),
      removeActiveObject: () => (
        <Button
          kind="quiet"
          icon="trash"
          label={text('FILES.DRAWING.REMOVE_SELECTED')}
          disabled={!logic.activeObject$.getValue()}
          onPress={logic.removeActiveObject}
        />
      ),
      brushPicker: () => (
        <MenuToggle items={brushItems}>
          <Button kind="quiet" icon="brush" label={text('FILES.DRAWING.BRUSH')} />
        </MenuToggle>
      ),
      lineColorPicker: () =>
        swatch(text('FILES.DRAWING.LINE_COLOR'), logic.lineColor$.getValue(), color =>
          logic.lineColor$.setValue(color),
        ),
      textColorPicker: () => {
        const object = logic.activeObject$.getValue()
        if (!logic.isTextbox(object)) return null
        return swatch(text('FILES.DRAWING.TEXT_COLOR'), String(object?.fill ?? '#000'), fill =>
          logic.setForActiveObject({ fill }),
        )
      },
      lineWidthSlider: () => (
        <span class="tavrik-drawing__width">
          <Slider
            label={text('FILES.DRAWING.LINE_WIDTH')}
            max={100}
            value={Math.round(valueOfWidth(logic.lineWidth$.getValue(), min, max))}
            onChange={value => logic.lineWidth$.setValue(widthAt(value, min, max))}
          />
        </span>
      ),
    }
    return () => {
      const shown = groups.map(group => group.filter(isShown)).filter(group => group.length)
      if (!shown.length) return null
      return (
        <div class="tavrik-drawing__toolbar ui-toolbar" role="toolbar" aria-label={text('FILES.DRAWING')}>
          {shown.map(group => (
            <div key={group[0]} class="ui-toolbar__group">
              {group.map(tool => (
                <Fragment key={tool}>{draw[tool]() as never}</Fragment>
              ))}
            </div>
          ))}
        </div>
      )
    }
  },
)
