/** How mails of this server are known again. Without that, a notice that a mailbox passes on to a list would cause the next one. */
import { randomUUID } from 'node:crypto'
import type { Installation } from './installation'

const hostOf = ({ address }: Pick<Installation, 'address'>) => (address ? new URL(address).hostname : '')

export const makeMessageId = (settings: Pick<Installation, 'address'>): string =>
  `<tavrik.${randomUUID()}@${hostOf(settings)}>`

export const isOwnMessageId = (settings: Pick<Installation, 'address'>, messageId = ''): boolean =>
  messageId.startsWith('<tavrik.') && messageId.endsWith(`@${hostOf(settings)}>`)
