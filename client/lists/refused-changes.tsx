import { component, ObservableValue, type TextKey, text } from '#client/core'
import { Button, Notice } from '#client/ui'
import type { QueuedAction } from '#contract/store'

/** Changes of this list that the server has refused. They stay visible until the person tries again or drops them. */
export const RefusedChanges = component<{ listId: number }>('tavrikRefusedChanges', ({ listId$ }, scope) => {
  const { getQueue, onQueueChange, getActionErrorDetails, retryAction, dropAction } = scope.service('TavrikStore')
  const refused$ = ObservableValue<readonly QueuedAction[]>([])
  const reason$ = ObservableValue<string | undefined>(undefined)

  const follow = async (queue: readonly QueuedAction[]) => {
    const ofThisList = ({ identifiers, error }: QueuedAction) => error && (identifiers as { listId?: number }).listId === listId$.getValue()
    const refused = queue.filter(ofThisList)
    refused$.setValue(refused)
    const details = refused[0] && (await getActionErrorDetails({ uuid: refused[0].uuid }).catch(() => undefined))
    reason$.setValue(details && text(details.translateId as TextKey, details.translateValues))
  }
  void follow(getQueue())
  scope.own(onQueueChange(follow))
  const forAll = (answer: typeof retryAction | typeof dropAction) => async () => {
    for (const { uuid } of refused$.getValue()) await answer({ uuid }).catch(() => {})
  }

  return () => {
    const count = refused$.getValue().length
    if (!count) return null
    const reason = reason$.getValue()
    const answers = (
      <span class="tavrik-list-page__answers">
        <Button size="s" onPress={forAll(retryAction)}>
          {text('LIST.REFUSED.TRY_AGAIN')}
        </Button>
        <Button size="s" kind="quiet" onPress={forAll(dropAction)}>
          {text('LIST.REFUSED.DROP')}
        </Button>
      </span>
    )
    return (
      <Notice kind="error" action={answers}>
        {count === 1 && reason ? reason : `${text('LIST.REFUSED.TITLE', { count })} ${reason ?? ''}`}
      </Notice>
    )
  }
})
