import { ObservableValue, peek, text } from '#client/core'
import { defineDialog, Field, Input } from '#client/ui'
import type { SetupInputs, SetupResult } from './first-project'
import { focusFirstEmpty, SetupStep } from './setup-step'
import { keepTyped, leadBack, leadOn, makeTracking, stepOptions } from './wizard'

type InputValues = { debugMode: boolean } & Pick<SetupInputs, 'projectName' | 'organizationName'>

const places = ['one', 'two', 'three'] as const

export const BasePreAppSetupAddTasksDialog = defineDialog<InputValues, SetupResult>(
  'BasePreAppSetupAddTasksDialog',
  stepOptions,
  (props, scope, $dialog) => {
    const debugMode = peek(props.debugMode$)
    const projectName = peek(props.projectName$)
    const organizationName = peek(props.organizationName$)
    const track = makeTracking(scope, debugMode)
    const dialogs = scope.service('TavrikUiDialogService')
    const lead = leadOn($dialog)
    const tasks = places.map(place => keepTyped(scope, `task ${place}`, ''))
    const current$ = ObservableValue<number | undefined>(0)
    const goBack = leadBack(scope, $dialog, () => track({ name: 'pre-app-add-tasks-back' }))

    const areAllNamed = () => tasks.every(task$ => peek(task$).trim())
    /** Enter leads from one to the next. */
    const goDown = () => (areAllNamed() ? next() : focusFirstEmpty())
    /** An empty line adds nothing. */
    function next(): void {
      const titles = tasks.map(task$ => peek(task$).trim()).filter(Boolean)
      track({ name: 'pre-app-add-tasks-completed', tasks: titles })
      const given = { debugMode, projectName, organizationName, tasks: titles }
      void lead(options => dialogs.show('BasePreAppSetupChooseViewDialog', given, options))
    }
    return () => (
      <SetupStep
        step={3}
        title={text('PRE_APP_SETUP.TASKS_HEADING', { project: projectName })}
        lead={text('PRE_APP_SETUP.TASKS_TEXT')}
        back={{ label: text('PRE_APP_SETUP.BACK'), onPress: goBack }}
        next={{ label: text('BUTTONS.CONTINUE'), onPress: next }}
        onEnter={goDown}
        preview={{
          projectName,
          organizationName,
          tasks: tasks.map(task$ => task$.getValue()),
          current: current$.getValue(),
        }}
      >
        {places.map((place, index) => (
          <Field key={place} label={text('PRE_APP_SETUP.TASK', { place })} isLabelHidden>
            <Input
              value$={tasks[index] as ObservableValue<string>}
              placeholder={text('PRE_APP_SETUP.TASK', { place })}
              attributes={{ maxLength: 500, autocomplete: 'off' }}
              autofocus={index === 0}
              onFocus={() => current$.setValue(index)}
            />
          </Field>
        ))}
      </SetupStep>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    BasePreAppSetupAddTasksDialog: typeof BasePreAppSetupAddTasksDialog
  }
}
