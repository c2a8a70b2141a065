import { TavrikError } from '#shared/errors/errors'
import { knowsUser } from '../../accesses/collaborators'
import { defineAction } from '../../action'
import { hasPrivateChat, openPrivateChat } from '../private-chats'

/** It finds its own work, so a repeat needs no memory. */
export default defineAction(
  'ENSURE_PRIVATE_CHAT',
  call => {
    const { targetUserId } = call.payload
    if (targetUserId !== call.user.id && !hasPrivateChat(call, targetUserId) && !knowsUser(call, targetUserId))
      throw new TavrikError('NOT_FOUND', 'There is no such person')
    return openPrivateChat(call, targetUserId)
  },
  { onRepeat: 'run' },
)
