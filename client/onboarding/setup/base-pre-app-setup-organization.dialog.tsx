import { peek, text } from '#client/core'
import { defineDialog, Input } from '#client/ui'
import type { SetupInputs, SetupResult } from './first-project'
import { focusFirstEmpty, SetupStep } from './setup-step'
import { keepTyped, leadBack, leadOn, makeTracking, stepOptions } from './wizard'

type InputValues = { debugMode?: boolean } & Pick<SetupInputs, 'projectName'>

export const BasePreAppSetupOrganizationDialog = defineDialog<InputValues, SetupResult>(
  'BasePreAppSetupOrganizationDialog',
  stepOptions,
  (props, scope, $dialog) => {
    const debugMode = peek(props.debugMode$) ?? false
    const projectName = peek(props.projectName$)
    const track = makeTracking(scope, debugMode)
    const dialogs = scope.service('TavrikUiDialogService')
    const lead = leadOn($dialog)
    const { getFullname, currentUser } = scope.service('AuthenticationService')
    // The whole name would be cut in the corner where the organization stands.
    const [user = ''] = getFullname(currentUser).split(' ')
    const proposal = text('ORGANIZATION_OF_USER', { user })
    const organizationName$ = keepTyped(scope, 'organization', proposal)
    scope.service('BasePreAppSetupService').updateTitle()
    track({ name: 'pre-app-started' })
    const goBack = leadBack(scope, $dialog, () => track({ name: 'pre-app-organization-name-back' }))

    /** At once: what was typed before the field was there takes its place. */
    function selectProposal(given: string): void {
      const field = document.activeElement
      if (given === proposal && field instanceof HTMLInputElement) field.select()
    }
    function next(): void {
      const organizationName = peek(organizationName$).trim()
      if (!organizationName) return void focusFirstEmpty()
      track({ name: 'pre-app-organization-name-completed', projectName })
      const given = { debugMode, projectName, organizationName }
      void lead(options => dialogs.show('BasePreAppSetupAddTasksDialog', given, options))
    }
    return () => (
      <SetupStep
        step={2}
        title={text('PRE_APP_SETUP.ORGANIZATION_HEADING')}
        lead={text('PRE_APP_SETUP.ORGANIZATION_TEXT', { project: projectName })}
        back={{ label: text('PRE_APP_SETUP.BACK'), onPress: goBack }}
        next={{ label: text('BUTTONS.CONTINUE'), onPress: next }}
        preview={{ projectName, organizationName: organizationName$.getValue() }}
      >
        <Input
          value$={organizationName$}
          label={text('PRE_APP_SETUP.ORGANIZATION_NAME')}
          placeholder={text('PRE_APP_SETUP.ORGANIZATION_NAME')}
          attributes={{ maxLength: 200, autocomplete: 'organization' }}
          autofocus
          onFocus={selectProposal}
        />
      </SetupStep>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    BasePreAppSetupOrganizationDialog: typeof BasePreAppSetupOrganizationDialog
  }
}
