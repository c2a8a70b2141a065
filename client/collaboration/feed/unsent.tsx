import { component, ObservableValue, type Services, text } from '#client/core'
import { Button, Icon } from '#client/ui'

interface NotSentProps {
  /** Of the action that the server refused. */
  uuid: string
  store: Pick<Services['TavrikStore'], 'retryAction' | 'dropAction'>
  class: string
  role?: 'alert'
}

/** Says of a comment that the server has not taken it, with the ways on. */
export const NotSent = ({ uuid, store, ...attributes }: NotSentProps) => (
  <span {...attributes}>
    <Icon name="alert-circle" />
    {text('CHATS.NOT_SENT')}
    <Button kind="quiet" size="s" onPress={() => void store.retryAction({ uuid })}>
      {text('BUTTONS.TRY_AGAIN')}
    </Button>
    <Button kind="quiet" size="s" onPress={() => void store.dropAction({ uuid })}>
      {text('BUTTONS.DELETE')}
    </Button>
  </span>
)

/** The same for a comment of a feed, once it has failed. */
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
    return failed && <NotSent uuid={failed.uuid} store={store} class="tavrik-feed__unsent" role="alert" />
  }
})
