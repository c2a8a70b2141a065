import { defineStates, resolvePartials } from '#client/shell'
import { homeStates } from '#contract/states'

export default defineStates(
  { meetingInvite: homeStates.meetingInvite },
  {
    meetingInvite: {
      resolve: { ...resolvePartials.forbidIfGuest, meetingUuid: ({ params }) => params.meetingUuid },
      view: () => import('./meeting-invitation.dialog').then(file => file.MeetingInvitePage as never),
    },
  },
)
