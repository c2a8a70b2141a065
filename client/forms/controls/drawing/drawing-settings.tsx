import { component, peek, text } from '#client/core'
import { CheckboxRow, ListSection } from '#client/ui'
import { type DrawingToolOfForms, drawingToolsOfForms } from '#shared/forms/controls'
import { changeControl } from '../../settings/change'
import { CommonSettings } from '../../settings/common-settings'
import type { ControlSettingsProps } from '../control-view'

export const DrawingControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewDrawingInputControlSettings',
  ({ control$ }) => {
    function toggle(tool: DrawingToolOfForms): void {
      const tools = peek(control$).tools ?? []
      changeControl(control$, {
        tools: tools.includes(tool) ? tools.filter(each => each !== tool) : [...tools, tool],
      })
    }
    return () => (
      <>
        <CommonSettings control$={control$} settings={['title', 'description', 'required']} />
        <ListSection header={text('FORM.SETTINGS.TOOLS')}>
          {drawingToolsOfForms.map(tool => (
            <CheckboxRow
              key={tool}
              title={text(`FORM.TOOL.${tool}`)}
              value={control$.getValue().tools?.includes(tool) ?? false}
              onChange={() => toggle(tool)}
            />
          ))}
        </ListSection>
      </>
    )
  },
)
