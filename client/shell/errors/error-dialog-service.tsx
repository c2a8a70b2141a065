/** Errors after which something that people asked for did not come. One at a time is shown, above the page, which goes on. */
import { component, ObservableValue, text } from '#client/core'
import { Button, Notice } from '#client/ui'
import type { TavrikError } from '#shared/errors'

interface Shown {
  error: TavrikError
  /** Without one, loading the page anew is what helps. */
  onTryAgain?: () => void
}

export interface ErrorDialogService {
  /** Does nothing while another error is shown. */
  openErrorDialog(shown: Shown): void
  openApiLimitExceededDialog(shown: Pick<Shown, 'error'>): void
}

declare module '#client/core' {
  interface Services {
    ErrorDialogService: ErrorDialogService
  }
}

const shown$ = ObservableValue<Shown | undefined>(undefined)
const open = (shown: Shown) => {
  if (!shown$.getValue()) shown$.setValue(shown)
}
export const makeErrorDialogService = (): ErrorDialogService => ({ openErrorDialog: open, openApiLimitExceededDialog: open })

export const ErrorNotice = component('tavrikErrorNotice', () => () => {
  const shown = shown$.getValue()
  if (!shown) return null
  const tryAgain = () => {
    shown$.setValue(undefined)
    if (shown.onTryAgain) shown.onTryAgain()
    else location.reload()
  }
  return (
    <Notice
      kind="error"
      action={
        <>
          <Button size="s" kind="quiet" onPress={() => shown$.setValue(undefined)}>
            {text('SHELL.ERROR.CLOSE')}
          </Button>
          <Button size="s" onPress={tryAgain}>
            {text('SHELL.ERROR.TRY_AGAIN')}
          </Button>
        </>
      }
    >
      {shown.error.key === 'UNKNOWN_ERROR' ? text('SHELL.ERROR.TEXT') : shown.error.description}
    </Notice>
  )
})
