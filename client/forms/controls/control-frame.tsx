import type { FunctionComponent } from 'preact'
import { component, type ObservableValue, peek, text } from '#client/core'
import { Loaded, load } from '#client/ui'
import type { NewEntry } from '#contract/entries'
import { type FormControl, isShownInForm } from '#shared/forms/controls'
import { FormRunContext, loadAreas } from '../run/form-run'
import type { ControlProps, ControlView } from './control-view'
import { findControlView } from './control-views'

interface ControlFrameProps {
  control: FormControl
  entry$: ObservableValue<NewEntry>
}

/** What was opened once stands there at once the next time. */
const opened = new Map<string, FunctionComponent<ControlProps>>()

/** One question, whatever its type. One that is hidden still gives its value, and the designer shows it all the same. */
export const ControlFrame = component<ControlFrameProps>('tavrikFormViewControl', ({ control$, entry$ }, scope) => {
  const isInDesigner = scope.find(FormRunContext) === undefined
  return () => {
    const control = control$.getValue()
    const view = findControlView(control.type)
    const isHidden = !isInDesigner && !isShownInForm(control)
    return (
      <div class="tavrik-form-control" hidden={isHidden}>
        {view ? (
          <ControlOfType key={control.type} view={view} control$={control$} entry$={entry$} />
        ) : (
          <p class="ui-muted">{text('FORM.UNKNOWN_CONTROL')}</p>
        )}
      </div>
    )
  }
})

const ControlOfType = component<ControlProps & { view: ControlView }>(
  'tavrikFormControlOfType',
  ({ view$, control$, entry$ }, scope) => {
    const { type, Control, needsAreas } = peek(view$)
    const loading = opened.has(type)
      ? undefined
      : load(scope, async () => {
          const [Loaded] = await Promise.all([Control(), needsAreas && loadAreas(scope)])
          opened.set(type, Loaded)
          return { Loaded }
        })
    return () => {
      const Present = opened.get(type)
      if (!loading) return Present && <Present control$={control$} entry$={entry$} />
      return (
        <Loaded of={loading} skeleton={<div class="tavrik-question tavrik-question--coming" />}>
          {({ Loaded: Shown }) => <Shown control$={control$} entry$={entry$} />}
        </Loaded>
      )
    }
  },
)
