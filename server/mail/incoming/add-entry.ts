/** Makes an entry of a mail, on behalf of the person whom its address names. */
import { randomUUID } from 'node:crypto'
import { sumBy } from 'es-toolkit'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { toValue, typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import type { EmailField } from '#shared/formats/addons'
import { typesOfEmailField } from '#shared/lists/list-email'
import { shorten } from '#shared/text/shorten'
import { uuidFrom } from '../../core/uuid-from'
import { writeLines } from '../../elements/lines'
import { getVisibleList } from '../../entries/visible-list'
import { forgetUpload } from '../../files/holds'
import { storeFile } from '../../files/receive'
import { limits } from '../../limits/limits'
import { listTarget, requireRight } from '../../rights/rights'
import type { Runtime } from '../../runtime'
import { installation } from '../installation'
import { isOwnMessageId } from '../message-ids'
import type { ReadMail } from './mail-reader'
import type { MailRecipient } from './recipients'

type WritePart = (element: ListElement, mail: ReadMail, to: MailRecipient) => EntryValues
const writeParts: { readonly [Part in EmailField]: WritePart } = {
  // Many people write none, and an entry without a title says nothing in a list.
  subject: (element, { subject, text }) => writeLines(element, subject || shorten(text.replace(/\s+/g, ' '))),
  body: (element, { text }) => writeLines(element, text),
  sender: (element, { sender: { name, address } }) =>
    typeNameOf(element) === 'Link'
      ? toValue(`${element.uuid}_link`, `mailto:${address}`)
      : writeLines(element, name && address ? `${name} <${address}>` : name || address),
  date: ({ uuid }, { date }) => (date ? { ...toValue(`${uuid}_date`, date), ...toValue(`${uuid}_hasTime`, true) } : {}),
  assignTo: ({ uuid }, _, { assigneeId }) => (assigneeId === undefined ? {} : toValue(`${uuid}_persons`, [assigneeId])),
  // They have to be stored first.
  attachments: () => ({}),
}

export async function addEntryOfMail(
  runtime: Runtime,
  to: MailRecipient,
  mail: ReadMail,
): Promise<Pick<ListEntry, 'uuid'> | undefined> {
  // Accepted, since its sender is this server. Its reader has got it, and a mailbox has passed it on.
  if (isOwnMessageId(installation(runtime), mail.messageId)) return undefined
  const { database } = runtime
  const { list, settings, creator } = to
  const listId = list.id
  const caller = { user: creator }
  const act = runtime.actAs(caller)
  const writeAs = runtime.writeAs(caller)
  const { messageId, subject, date, sender, text } = mail
  const name = messageId ?? `${sender.address} ${date} ${subject} ${text}`
  // The same each time: a mail whose acceptance was lost on the way comes again, and is there already.
  const uuid = uuidFrom('mail', listId, creator.id, to.assigneeId ?? 0, name)

  const { elements, list: held } = getVisibleList({ database, caller }, listId)
  if (held.get(uuid)) return { uuid }
  const find = (part: EmailField) =>
    elements.find(
      element => element.id === settings.elementIds?.[part] && typesOfEmailField[part].includes(typeNameOf(element)),
    )
  const values: EntryValues = {}
  for (const [part, writePart] of Object.entries(writeParts)) {
    const element = find(part as EmailField)
    if (element) Object.assign(values, writePart(element, mail, to))
  }

  const field = find('attachments')
  const files: number[] = []
  if (field && mail.attachments.length) {
    requireRight({ database, caller }, listTarget(listId), 'createListFiles')
    const megabytes = sumBy(mail.attachments, ({ content }) => content.byteLength) / 1_000_000
    limits(runtime).count('filesByMail', `${listId}`, megabytes)
  }
  try {
    for (const { content, ...file } of field ? mail.attachments : []) {
      const stored = await storeFile(
        { runtime, database, caller, write: writeAs },
        { ...file, uuid: randomUUID(), body: [Buffer.from(content)], listId },
      )
      files.push(stored.id)
    }
    if (field && files.length) Object.assign(values, toValue(`${field.uuid}_files`, files))
    const sortOrder = settings.position === 'bottom' ? 'highest' : 'lowest'
    await act('CREATE_LIST_ENTRY', { listId, uuid }, { ...values, sortOrder })
  } catch (error) {
    await writeAs(() => {
      for (const id of files) forgetUpload(database, id)
      return { result: undefined }
    })
    // The same mail arrived twice at once.
    if (!(error instanceof TavrikError && error.key === 'RESOURCE_ALREADY_EXISTS')) throw error
  }
  return { uuid }
}
