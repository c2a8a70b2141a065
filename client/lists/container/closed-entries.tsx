import { allIdOf, component, ObservableValue, peek, text } from '#client/core'
import { Button, Empty } from '#client/ui'
import type { List } from '#contract/lists'
import type { ListView } from '#contract/views'
import { viewTypes } from '#shared/views/view-types'

/**
 * In the place of a view for whoever may only add entries, or came by a link that was closed since: an empty one would
 * say that there are none.
 */
export const ClosedEntries = component<{ list: List; canAdd: boolean }>('tavrikClosedEntries', (props, scope) => {
  const { list$, canAdd$ } = props
  const forms$ = ObservableValue<readonly ListView[]>([])
  const views = scope.service('TavrikStore').listViews({ listId: peek(list$).id })
  scope.own(views.stream(all => forms$.setValue(all.filter(({ type }) => type === viewTypes.FORM))))
  const { goToViewState } = scope.service('TavrikUrlService')
  return () => {
    if (!canAdd$.getValue()) return <Empty icon="lock" title={text('ROUTES.GONE', { name: list$.getValue().name })} />
    const [form] = forms$.getValue()
    return (
      <Empty icon="lock" title={text('LIST.CLOSED')} text={form && text('LIST.CLOSED_TEXT')}>
        {form && (
          <Button kind="primary" onPress={() => void goToViewState({ viewShortId: allIdOf(form) })}>
            {form.name}
          </Button>
        )}
      </Empty>
    )
  }
})
