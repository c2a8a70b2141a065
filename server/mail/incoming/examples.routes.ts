import { escape as escapeHtml } from 'es-toolkit'
import { TavrikError } from '#shared/errors/errors'
import { buildListEmailAddress, maxEmailExamples } from '#shared/lists/list-email'
import { findShownIds } from '../../accesses/collaborators'
import { readAccount } from '../../accounts/people'
import { countMail } from '../../accounts/sent-mails'
import { getId, getRecord } from '../../lists/records'
import { findUserIds, listTarget, requireRight } from '../../rights/rights'
import { defineRoutes } from '../../routes'
import { translatorFor } from '../../texts'
import { frameHtml } from '../letters'
import { mailer } from '../mailer.service'
import { incomingMailSettings } from './settings'

export default defineRoutes({
  async 'POST users/me/lists/:listAllId/email-address'(call) {
    const { runtime, database, user, path, body } = call
    const settings = incomingMailSettings(runtime)
    if (!settings) throw new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP', 'This server receives no mails')
    const listId = getId(database, 'lists', path.listAllId)
    requireRight(call, listTarget(listId), 'updateList')
    const to = user.emails?.find(({ isPrimary, isVerified }) => isPrimary && isVerified)?.email
    if (!to) throw new TavrikError('NOT_ELIGIBLE', 'This account has no confirmed address')
    countMail(call, user, to)

    const translate = translatorFor(user)
    const begin = translate('MAILS.LIST_ADDRESSES.TEXT')
    const shown = new Set(findShownIds(call))
    const people = findUserIds(database, listTarget(listId))
      .filter(id => shown.has(id))
      .slice(0, maxEmailExamples)
      .flatMap(id => readAccount(database, id) ?? [])
    const addressFor = (assignee?: string) =>
      buildListEmailAddress({
        creator: user.username,
        assignee,
        listId,
        hash: body.hash,
        domains: { development: settings.domain },
      })
    const rows = [
      [translate('MAILS.LIST_ADDRESSES.NOBODY'), addressFor()],
      ...people.map(({ displayname, username }) => [displayname, addressFor(username)]),
    ] as [string, string][]
    await mailer(runtime).send({
      to,
      subject: translate('MAILS.LIST_ADDRESSES.SUBJECT', { list: getRecord(database, 'lists', listId).name }),
      text: [begin, ...rows.map(([name, address]) => `${name}\n${address}`)].join('\n\n'),
      html: frameHtml(user.settings?.language, [
        { text: begin },
        ...rows.map(
          ([name, address]) =>
            `<p style="margin:0 0 12px"><strong>${escapeHtml(name)}</strong><br><a href="mailto:${address}">${address}</a></p>`,
        ),
      ]),
    })
  },
})
