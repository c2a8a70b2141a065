import { component, peek, text } from '#client/core'
import { DynamicComponent } from '#client/shell'
import { Empty } from '#client/ui'
import type { WidgetProps } from '../framework/widgets'

/** What the people of the dashboard's workspace say. */
export const ChatWidget = component<WidgetProps>('tavrikChatWidget', (props, scope) => {
  const { workspaceId$ } = peek(props.dashboard$)
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const workspace$ = scope.ComputedObservableValue(() => allWorkspacesById$.getValue()[workspaceId$.getValue() ?? -1])
  return () =>
    workspace$.getValue() ? (
      // The focus would scroll the dashboard down to it.
      <DynamicComponent component="tavrik-chat-view" attributes={{ workspace$, autofocus: false }} />
    ) : (
      <Empty icon="message-circle-off" title={text('WIDGETS.CHAT.NONE')} />
    )
})
