import { ObservableValue, peek, type Scope, text } from '#client/core'
import { Notice } from '#client/ui'
import type { ActionName, ActionObject, ResultOf } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import { describeError } from './error-words'

interface SendingOptions {
  /** Only the server can do it, such as what gives ids. Everything else waits on the device until there is a connection. */
  needsServer?: boolean
}

/**
 * Sends what a dialog has collected, and waits for the server. What fails is told in the dialog, where everything typed
 * stays.
 */
export function makeSending(scope: Scope) {
  const store = scope.service('TavrikStore')
  const failure$ = ObservableValue<TavrikError | undefined>(undefined)

  /** Nothing when it was not done. */
  async function send<Name extends ActionName>(
    action: ActionObject<Name>,
    { needsServer = true }: SendingOptions = {},
  ): Promise<{ result: ResultOf<Name> } | undefined> {
    failure$.setValue(undefined)
    const isOnline = peek(store.isOnline$)
    if (!isOnline && needsServer) {
      failure$.setValue(new TavrikError('NOT_AVAILABLE_OFFLINE'))
      return undefined
    }
    try {
      const options = isOnline ? { waitForServerResponse: true, manualErrorHandling: true } : {}
      return { result: await store.dispatch(action, options) }
    } catch (error) {
      failure$.setValue(TavrikError.from(error))
      return undefined
    }
  }

  const renderFailure = () => {
    const failure = failure$.getValue()
    if (!failure) return null
    return failure.key === 'NOT_AVAILABLE_OFFLINE' ? (
      <Notice kind="warning" icon="cloud-off" isAnswer>
        {text('SENDING.OFFLINE')}
      </Notice>
    ) : (
      <Notice kind="error" isAnswer>
        {text('SENDING.FAILED', { why: describeError(failure) })}
      </Notice>
    )
  }
  return { send, renderFailure }
}
