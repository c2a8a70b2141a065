/**
 * What the server writes to people, in their language. Paragraphs are plain text: whatever a value holds stays text.
 */
import { escape as escapeHtml } from 'es-toolkit'
import { localeIn, translatorIn } from '../texts'

export interface Letter {
  subject: string
  text: string
  html: string
}

/** Each kind with what its texts name. */
export interface LetterValues {
  confirmRegistration: { name: string }
  alreadyRegistered: { name: string }
  confirmAddress: { name: string; email: string }
  /** Without an organization the letter names none. */
  confirmMember: { name: string; email: string; organization: string }
  resetPassword: { name: string }
  /** Names the place where there is one. */
  invitation: { name: string; inviter: string; place?: string }
  acquisition: { name: string; inviter: string; organization: string }
}
const heads = {
  confirmRegistration: 'MAILS.CONFIRM_REGISTRATION',
  alreadyRegistered: 'MAILS.ALREADY_REGISTERED',
  confirmAddress: 'MAILS.CONFIRM_ADDRESS',
  confirmMember: 'MAILS.CONFIRM_MEMBER',
  resetPassword: 'MAILS.RESET_PASSWORD',
  invitation: 'MAILS.INVITATION',
  acquisition: 'MAILS.ACQUISITION',
} as const satisfies Record<keyof LetterValues, string>

export function writeLetter<Kind extends keyof LetterValues>(
  language: string | undefined,
  kind: Kind,
  given: LetterValues[Kind],
  address: string,
): Letter {
  const translate = translatorIn(language)
  const values = {
    ...given,
    ...('organization' in given && !given.organization && { organization: translate('MAILS.AN_ORGANIZATION') }),
  }
  const head = heads[kind]
  const before = [
    translate('MAILS.HELLO', values),
    translate(`${head}.TEXT`, values),
    ...('place' in given && given.place ? [translate('MAILS.INVITATION.PLACE', { place: given.place })] : []),
  ]
  const link = translate(`${head}.LINK`)
  const end = translate(`${head}.END`)
  return {
    subject: translate(`${head}.SUBJECT`, values),
    text: [...before, address, end].join('\n\n'),
    html: frameHtml(language, [...before.map(text => ({ text })), { address, text: link }, { text: end }]),
  }
}

/** Markup; or a plain text, which becomes a paragraph, and with an address a button. */
type Part = string | { text: string; address?: string }

const button =
  'display:inline-block;padding:10px 18px;border-radius:6px;background:#066e73;color:#ffffff;text-decoration:none;font-weight:600'
function htmlOf(part: Part): string {
  if (typeof part === 'string') return part
  const text = escapeHtml(part.text)
  return part.address === undefined
    ? `<p style="margin:0 0 16px">${text}</p>`
    : `<p style="margin:0 0 24px"><a href="${escapeHtml(part.address)}" style="${button}">${text}</a></p>`
}

export const frameHtml = (language: string | undefined, parts: readonly Part[]): string => `<!doctype html>
<html lang="${localeIn(language)}">
<body style="margin:0;padding:32px 16px;font:16px/1.5 system-ui,sans-serif;color:#1f2937;background:#ffffff">
<div style="max-width:480px;margin:0 auto">
${parts.map(htmlOf).join('\n')}
</div>
</body>
</html>`
