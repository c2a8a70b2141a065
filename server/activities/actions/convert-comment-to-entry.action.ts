import type { ActivityIdentifiers } from '#contract/activities'
import { neededRights } from '#contract/rights'
import { planConversion } from '#shared/activities/comments'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { findByName, readAccount } from '../../accounts/people'
import { defineAction } from '../../action'
import { getVisibleList } from '../../entries/visible-list'
import { passRefusals } from '../../files/holds'
import { findRight, listTarget, requireRight } from '../../rights/rights'
import { getComment, isAuthor, mayModerate, requireRightTo } from '../comments'
import { isStillThere, toStored } from '../enrichments'
import { changeActivity, findNames } from '../records'

export default defineAction('CONVERT_COMMENT_TO_ENTRY', call => {
  const { database, identifiers, act } = call
  const { listId, uuid } = identifiers
  const target = listTarget(listId)
  requireRight(call, target, neededRights.CONVERT_COMMENT_TO_ENTRY)
  const comment = getComment(call, call.payload.activityIdentifiers as ActivityIdentifiers)
  if (comment.deprecated_at) throw new TavrikError('NOT_FOUND', 'The comment was deleted')
  requireRightTo(call, comment, 'update')
  // The text leaves the chat: nobody takes another one's words to where that one can't follow.
  const staysNear = comment.listId
    ? comment.listId === listId
    : comment.workspaceId === findNames(database, { listId })?.workspaceId
  if (!staysNear && !isAuthor(call, comment) && !mayModerate(call, comment)) throw new TavrikError('FORBIDDEN')

  const { values, staying } = planConversion({
    comment: { ...comment, enrichments: comment.enrichments?.filter(each => isStillThere(call, each)) },
    elements: getVisibleList(call, listId).elements,
    findUserId(username) {
      const user = readAccount(database, findByName(database, username) ?? 0)
      return user && findRight({ database, caller: { user } }, target) && user.id
    },
  })
  const entry = act('CREATE_LIST_ENTRY', { listId, uuid }, values)
  const written = { holder: 'activities', holderId: comment.id }
  passRefusals(database, written, { holder: 'entries', holderId: entry.id as number })
  const link = toStored(call, { type: enrichmentTypes.LIST_ENTRY, listId, listEntryUUID: uuid })
  return { result: entry, changes: [changeActivity(call, comment, { message: '', enrichments: [...staying, link] })] }
})
