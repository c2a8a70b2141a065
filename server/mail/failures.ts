/** What it means that a mail server did not take a mail, and when to try again. Reads no clock and no database. */

const [second, minute, hour] = [1000, 60_000, 3_600_000]

/**
 * `server`: it takes no mail at all from here, or none at present. `mail`: not this one now. `recipient`: this one never.
 */
export type MailFailure = 'server' | 'mail' | 'recipient'

/** What nodemailer adds to its errors. */
export interface MailError extends Error {
  code?: string
  /** What was said when the answer came, as `RCPT TO`. */
  command?: string
  response?: string
  responseCode?: number
}

/** Enhanced codes about the mailbox itself; 5.7.1 and the like are about who sends, or about rules. */
const aboutRecipient = /^5\d\d[ -]5\.(1\.(1|2|3|6|10)|2\.\d+)\b/

/**
 * Many servers check the sender only when they hear of the recipient, and refuse it there with the very same numbers: so a
 * mail ends only where the answer is plainly about its mailbox.
 */
export function judgeFailure({ code, command, response = '', responseCode = 0 }: MailError, sender = ''): MailFailure {
  const isAboutThisMail = (code === 'EENVELOPE' && command !== 'MAIL FROM') || code === 'EMESSAGE'
  if (!isAboutThisMail) return 'server'
  if (command === 'API') return 'recipient'
  if (command !== 'RCPT TO') return 'mail'
  if (/^\d{3}[ -]\d\.\d+\.\d+/.test(response)) return aboutRecipient.test(response) ? 'recipient' : 'mail'
  const namesSender = /sender/i.test(response) || (sender !== '' && response.includes(sender))
  return [550, 551].includes(responseCode) && !namesSender ? 'recipient' : 'mail'
}

/** A mail whose recipient does not take it now: servers that greet strangers so want to hear again after some minutes. */
const pausesOfMail = [minute, 5 * minute, 10 * minute, 30 * minute, hour]
export const pauseAfterRefusal = (refusals: number): number => pausesOfMail[refusals - 1] ?? hour

/** After so many rounds in which the mail server took nothing. */
export const pauseOfServer = (rounds: number): number => Math.min(second * 2 ** (rounds - 1), 2 * minute)

/** Then a mail is given up. */
export const maxRetryMs = 3 * 24 * hour

function adviseOn({ code, command, message, response = '' }: MailError): string {
  if (code === 'EAUTH') return 'Check the name and the password in TAVRIK_SMTP'
  if (/certificate/i.test(message)) return 'Name the certificate of your own authority in NODE_EXTRA_CA_CERTS'
  if (command === 'MAIL FROM' || /sender|not owned/i.test(response))
    return 'Set TAVRIK_SENDER to an address as which this login may send'
  return ''
}

/** What went wrong, and what whoever runs the server can do about it. */
export const describe = (error: MailError): string => [error.message, adviseOn(error)].filter(Boolean).join('. ')
