import { peek, text } from '#client/core'
import { Cover, defineDialog, Icon } from '#client/ui'
import { viewTypes } from '#shared/views/view-types'
import type { SetupInputs, SetupResult } from './first-project'
import { type OfferedView, offeredViews } from './project-preview'
import { SetupStep } from './setup-step'
import { keepTyped, leadBack, leadOn, makeTracking, stepOptions } from './wizard'

type Input = { debugMode: boolean } & Pick<SetupInputs, 'projectName' | 'organizationName' | 'tasks'>

export const BasePreAppSetupChooseViewDialog = defineDialog<Input, SetupResult>(
  'BasePreAppSetupChooseViewDialog',
  // It has no field that letters could be meant for: held for one, they would keep Enter from going on.
  { ...stepOptions, isForm: false },
  (props, scope, $dialog) => {
    const debugMode = peek(props.debugMode$)
    const projectName = peek(props.projectName$)
    const organizationName = peek(props.organizationName$)
    const tasks = peek(props.tasks$)
    const track = makeTracking(scope, debugMode)
    const dialogs = scope.service('TavrikUiDialogService')
    const lead = leadOn($dialog)
    const selectedViewType$ = keepTyped<OfferedView>(scope, 'view', viewTypes.KANBAN)
    const goBack = leadBack(scope, $dialog, () => track({ name: 'pre-app-choose-view-back' }))

    function next(): void {
      const viewType = peek(selectedViewType$)
      track({ name: 'pre-app-choose-view-completed', viewType })
      const given = { debugMode, projectName, organizationName, tasks, viewType }
      void lead(options => dialogs.show('BasePreAppSetupInviteMembersDialog', given, options))
    }
    /** As in any group of choices, the arrows choose, Tab leads on, and Enter is for the whole form. */
    function chooseByKey(event: KeyboardEvent): void {
      if (event.key === 'Enter') {
        event.preventDefault()
        next()
      }
      const step = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[event.key]
      if (!step) return
      event.preventDefault()
      const place = offeredViews.findIndex(({ type }) => type === peek(selectedViewType$))
      const chosen = (place + step + offeredViews.length) % offeredViews.length
      selectedViewType$.setValue((offeredViews[chosen] as (typeof offeredViews)[number]).type)
      const group = event.currentTarget as HTMLElement
      group.querySelectorAll<HTMLElement>('[role=radio]')[chosen]?.focus()
    }
    return () => {
      const selected = selectedViewType$.getValue()
      return (
        <SetupStep
          step={4}
          title={text('PRE_APP_SETUP.VIEW_HEADING')}
          lead={text('PRE_APP_SETUP.VIEW_TEXT', { project: projectName })}
          back={{ label: text('PRE_APP_SETUP.BACK'), onPress: goBack }}
          next={{ label: text('BUTTONS.CONTINUE'), onPress: next }}
          preview={{ projectName, organizationName, tasks, viewType: selected }}
        >
          <div
            role="radiogroup"
            aria-label={text('PRE_APP_SETUP.VIEW_HEADING')}
            class="tavrik-setup__inputs"
            onKeyDown={chooseByKey}
          >
            {offeredViews.map(({ type, name, about }) => (
              // biome-ignore lint/a11y/useSemanticElements: it holds a picture and two lines
              <button
                key={type}
                type="button"
                role="radio"
                aria-checked={type === selected}
                tabIndex={type === selected ? 0 : -1}
                autofocus={type === selected}
                class="tavrik-setup__choice"
                onClick={() => selectedViewType$.setValue(type)}
              >
                <Cover view={about} color={type === selected ? 'teal' : 'grey'} />
                <span>
                  <strong class="ui-strong">{text(name)}</strong>
                  <br />
                  <span class="ui-secondary">{text('PRE_APP_SETUP.VIEW_ABOUT', { view: about })}</span>
                </span>
                {type === selected && (
                  <span class="ui-push">
                    <Icon name="circle-check" />
                  </span>
                )}
              </button>
            ))}
          </div>
        </SetupStep>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    BasePreAppSetupChooseViewDialog: typeof BasePreAppSetupChooseViewDialog
  }
}
