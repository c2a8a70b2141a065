import type { FunctionComponent } from 'preact'
import { component, ObservableValue, peek, type Scope, text } from '#client/core'
import { Button } from '#client/ui'
import type { NewEntry } from '#contract/entries'
import { type FormControl, isShownInForm } from '#shared/forms/controls'
import { controlsOf, type FormPage } from '#shared/forms/pages'
import { FormRunContext, loadAreas } from '../run/form-run'
import type { ControlProps, ControlView } from './control-view'
import { findControlView } from './control-views'

interface ControlFrameProps {
  control: FormControl
  entry$: ObservableValue<NewEntry>
}

/** What was opened once stands there at once the next time. */
const opened = new Map<string, FunctionComponent<ControlProps>>()

async function open(
  scope: Scope,
  { type, Control, needsAreas }: ControlView,
): Promise<FunctionComponent<ControlProps>> {
  const [Loaded] = await Promise.all([Control(), needsAreas && loadAreas(scope)])
  opened.set(type, Loaded)
  return Loaded
}
/** For pages that are still to come: on a slow line they would stand empty for seconds. */
export function openAhead(scope: Scope, pages: readonly FormPage[]): void {
  for (const type of new Set(controlsOf(pages).map(control => control.type))) {
    const view = opened.has(type) ? undefined : findControlView(type)
    if (view) open(scope, view).catch(() => console.info('A question is loaded once it is asked', type))
  }
}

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

/** Waits by itself, and not as lists do: their part of the product would come along. */
const ControlOfType = component<ControlProps & { view: ControlView }>(
  'tavrikFormControlOfType',
  ({ view$, control$, entry$ }, scope) => {
    const { type } = peek(view$)
    const Shown$ = ObservableValue<{ Control?: FunctionComponent<ControlProps> }>({ Control: opened.get(type) })
    const hasFailed$ = ObservableValue(false)
    async function load(): Promise<void> {
      hasFailed$.setValue(false)
      try {
        Shown$.setValue({ Control: await open(scope, peek(view$)) })
      } catch (error) {
        console.error('A question could not be loaded', type, error)
        hasFailed$.setValue(true)
      }
    }
    if (!opened.has(type)) void load()
    return () => {
      const { Control: Shown } = Shown$.getValue()
      if (Shown) return <Shown control$={control$} entry$={entry$} />
      return (
        <div class="tavrik-question tavrik-question--coming">
          {hasFailed$.getValue() && <Button onPress={() => void load()}>{text('BUTTONS.TRY_AGAIN')}</Button>}
        </div>
      )
    }
  },
)
