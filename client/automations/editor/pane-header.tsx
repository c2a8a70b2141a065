import { component, text } from '#client/core'
import { Button, DialogHeader, dialogAround } from '#client/ui'

interface PaneHeaderProps {
  title: string
  /** A pane has no cross of its own. */
  isPane: boolean
  submit?: string
  canSubmit?: boolean
  /** Another button in sight is the next one to press. */
  isSecondary?: boolean
  /** It is on its way to the server. */
  isBusy?: boolean
}

/** The head of a page that is saved, alone or beside others. */
export const PaneHeader = component<PaneHeaderProps>('tavrikAutomationPaneHeader', (props, scope) => {
  const $dialog = dialogAround(scope)
  const press = () => void $dialog?.submit($dialog.reasonsToClose.submitButtonClicked)
  return () => {
    const word = props.submit$.getValue()
    return (
      <DialogHeader
        title={props.title$.getValue()}
        cancel={props.isPane$.getValue() && text(word ? 'BUTTONS.CANCEL' : 'UI.DIALOG.CLOSE')}
        submit={
          word && (
            <Button
              kind={props.isSecondary$.getValue() ? undefined : 'primary'}
              disabled={props.canSubmit$.getValue() === false}
              isBusy={props.isBusy$.getValue()}
              onPress={press}
            >
              {word}
            </Button>
          )
        }
      />
    )
  }
})
