import { component, ObservableValue, text } from '#client/core'
import { Button, Icon } from '#client/ui'

/** Says of a comment that the server has not taken it, with the ways on. */
export const Unsent = component<{ uuid: string }>('tavrikUnsentComment', ({ uuid$ }, scope) => {
  const store = scope.service('TavrikStore')
  const find = () =>
    store
      .getQueue()
      .find(({ error, identifiers }) => error && (identifiers as { uuid?: string }).uuid === uuid$.getValue())
  const failed$ = ObservableValue(find())
  scope.own(store.onQueueChange(() => failed$.setValue(find())))
  return () => {
    const failed = failed$.getValue()
    return (
      failed && (
        <span class="tavrik-feed__unsent" role="alert">
          <Icon name="alert-circle" />
          {text('CHATS.NOT_SENT')}
          <Button kind="quiet" size="s" onPress={() => void store.retryAction({ uuid: failed.uuid })}>
            {text('BUTTONS.TRY_AGAIN')}
          </Button>
          <Button kind="quiet" size="s" onPress={() => void store.dropAction({ uuid: failed.uuid })}>
            {text('BUTTONS.DELETE')}
          </Button>
        </span>
      )
    )
  }
})
