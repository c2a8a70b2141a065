/*
 * Starts a meeting together with a new group, using the form of `newGroup` for everything but the
 * link. One uuid ties the steps together: it is in the link that can be copied, and later in the
 * prototype of the meeting that is begun once the group exists.
 */
import { copyToClipboardWithToast, peek, text } from '#client/core'
import { Button, defineDialog } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { createUUID } from '#shared/utils/random'
import { newGroup } from '../chats/new-group'

/** A group chat with a meeting in it. Its link is known before, and can be sent to others first. */
export const CreateMeetingDialog = defineDialog<{ organizationId?: number }, Workspace>(
  'CreateMeetingDialog',
  { size: 'small', isWizard: true },
  ({ organizationId$ }, scope, $dialog) => {
    // Made once for each dialog. A second uuid for the meeting would leave the copied link
    // pointing at nothing.
    const uuid = createUUID()
    const link = scope.service('TavrikUrlService').getAbsolutePathOfState('meetingInvite', { meetingUuid: uuid })
    return newGroup(scope, $dialog, {
      title: text('CREATE_MEETING'),
      submit: text('MEETING_START'),
      organizationId: peek(organizationId$),
      more: (
        <Button icon="link" onPress={() => void copyToClipboardWithToast(link, scope.service('ToastService'))}>
          {text('MEETING_COPY_LINK')}
        </Button>
      ),
      onCreated(workspace) {
        // The meeting and the chat are opened side by side, and `onCreated` waits for neither.
        void scope.service('TavrikMeetingService').joinOrCreateMeeting({ workspace, meetingPrototype: { uuid } })
        void scope
          .service('OpenChatService')
          .openChatForWorkspace(workspace)
          .catch(scope.service('ChatService').tellFailure)
      },
    })
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateMeetingDialog: typeof CreateMeetingDialog
  }
}
