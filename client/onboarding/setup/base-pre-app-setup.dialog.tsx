import { showWorld } from '#client/account'
import { peek, text } from '#client/core'
import { defineDialog, Input } from '#client/ui'
import type { SetupResult } from './first-project'
import { focusFirstEmpty, SetupStep } from './setup-step'
import { forgetTyped, keepTyped, leadOn, makeTracking, stepOptions } from './wizard'

/** The first step of five. It closes when the project is there. */
export const BasePreAppSetupDialog = defineDialog<{ debugMode?: boolean }, SetupResult>(
  'BasePreAppSetupDialog',
  { ...stepOptions, windowClassNames: ['tavrik-ui-dialog-window--tavrik-world-background'] },
  (props, scope, $dialog) => {
    const debugMode = peek(props.debugMode$) ?? false
    const track = makeTracking(scope, debugMode)
    const dialogs = scope.service('TavrikUiDialogService')
    const lead = leadOn($dialog)
    const forget = forgetTyped(scope)
    if (debugMode) forget()
    const projectName$ = keepTyped(scope, 'project', '')
    scope.own(forget)
    scope.service('BasePreAppSetupService').updateTitle()
    track({ name: 'pre-app-started' })
    // Whoever was told of this address by colleagues registers before their invitation comes. Nothing is to be made then.
    const isShared = 'shared'
    $dialog.setCloseHandler(({ reasonToClose, reject }) => {
      if (reasonToClose === isShared) reject()
    })
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    scope.own(
      allListsById$.onChange(lists => {
        if (!debugMode && Object.keys(lists).length && !peek(projectName$).trim()) void $dialog.cancel(isShared)
      }),
    )

    // Nothing is stored before the last step.
    let isLeaving = false
    const { confirmUnsavedChangesBeforeUnload } = scope.service('TavrikGlobalEventService')
    scope.own(confirmUnsavedChangesBeforeUnload(() => peek(projectName$).trim() !== '' && !isLeaving))
    function signOut(): void {
      isLeaving = true
      void scope.service('AuthenticationService').signOut()
    }

    showWorld(scope)

    function next(): void {
      const projectName = peek(projectName$).trim()
      if (!projectName) return void focusFirstEmpty()
      track({ name: 'pre-app-project-name-completed', projectName })
      void lead(options => dialogs.show('BasePreAppSetupOrganizationDialog', { debugMode, projectName }, options))
    }
    return () => (
      <SetupStep
        step={1}
        title={text('PRE_APP_SETUP.CREATE_FIRST_PROJECT_HEADING')}
        lead={text('PRE_APP_SETUP.PROJECT_TEXT')}
        back={{ label: text('BUTTONS.LOGOUT'), onPress: signOut }}
        next={{ label: text('BUTTONS.CONTINUE'), onPress: next }}
        preview={{ projectName: projectName$.getValue() }}
      >
        <Input
          value$={projectName$}
          label={text('PRE_APP_SETUP.PROJECT_NAME')}
          placeholder={text('PRE_APP_SETUP.PROJECT_NAME')}
          attributes={{ maxLength: 200, autocomplete: 'off' }}
          autofocus
        />
      </SetupStep>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    BasePreAppSetupDialog: typeof BasePreAppSetupDialog
  }
}
