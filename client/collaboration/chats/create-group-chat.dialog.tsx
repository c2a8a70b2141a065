import { peek, text } from '#client/core'
import { defineDialog } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { newGroup } from './new-group'

export const CreateGroupChatDialog = defineDialog<{ groupName?: string; organizationId?: number }, Workspace>(
  'CreateGroupChatDialog',
  { size: 'small', isWizard: true },
  ({ groupName$, organizationId$ }, scope, $dialog) =>
    newGroup(scope, $dialog, {
      title: text('CHATS.NEW_GROUP'),
      submit: text('BUTTONS.CREATE'),
      name: peek(groupName$),
      organizationId: peek(organizationId$),
      onCreated: workspace =>
        void scope
          .service('OpenChatService')
          .openChatForWorkspace(workspace)
          .catch(scope.service('ChatService').tellFailure),
    }),
)

declare module '#client/ui' {
  interface Dialogs {
    CreateGroupChatDialog: typeof CreateGroupChatDialog
  }
}
