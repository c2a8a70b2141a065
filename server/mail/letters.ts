/**
 * What the server writes to people, in their language. Paragraphs are plain text: whatever a value holds stays text.
 */
import { escape as escapeHtml } from 'es-toolkit'

export interface Letter {
  subject: string
  text: string
  html: string
}

interface Written {
  subject: string
  before: string[]
  link: string
  after: string[]
}

const english = {
  confirmRegistration: ({ name }: { name: string }): Written => ({
    subject: 'Confirm your e-mail address',
    before: [`Hello ${name},`, 'Welcome to Tavrik. One click is left until you can begin:'],
    link: 'Confirm and begin',
    after: ['The link holds for seven days. If you did not register, just leave this mail: nothing will happen.'],
  }),
  alreadyRegistered: ({ name }: { name: string }): Written => ({
    subject: 'You already have an account',
    before: [
      `Hello ${name},`,
      'Somebody, probably you, wanted to register with this address. There is an account for it already, so you can simply sign in:',
    ],
    link: 'Sign in',
    after: ['Should you have forgotten the password, choose a new one there.'],
  }),
  confirmAddress: ({ name, email }: { name: string; email: string }): Written => ({
    subject: 'Confirm your e-mail address',
    before: [`Hello ${name},`, `${email} was added to a Tavrik account. Please confirm that it is yours:`],
    link: 'Confirm the address',
    after: ['The link holds for seven days. If you know nothing of this, just leave this mail.'],
  }),
  confirmMember: ({ name, email, organization }: { name: string; email: string; organization: string }): Written => ({
    subject: 'Confirm your e-mail address',
    before: [
      `Hello ${name},`,
      `${organization || 'An organization'} has made a Tavrik account for ${email}, and manages it. Is this address yours? Then confirm it: from then on that account also gets what others share with you.`,
    ],
    link: 'Confirm the address',
    after: ['The link holds for seven days. If you know nothing of this, just leave this mail.'],
  }),
  resetPassword: ({ name }: { name: string }): Written => ({
    subject: 'Choose a new password',
    before: [`Hello ${name},`, 'Here you can choose a new password for Tavrik:'],
    link: 'Choose a password',
    after: ['The link holds for two hours and works once. If you did not ask for it, your password stays as it is.'],
  }),
  invitation: ({ name, inviter }: { name: string; inviter: string }): Written => ({
    subject: `${inviter} invites you to Tavrik`,
    before: [`Hello ${name},`, `${inviter} would like to work with you in Tavrik.`],
    link: 'Accept the invitation',
    after: ['The link holds for thirty days.'],
  }),
  acquisition: ({ name, inviter }: { name: string; inviter: string }): Written => ({
    subject: `${inviter} asks you to join an organization`,
    before: [
      `Hello ${name},`,
      `${inviter} would like an organization to manage your Tavrik account. Its administrators could then change or delete it.`,
    ],
    link: 'Look at the request',
    after: ['The link holds for seven days. If you leave this mail, your account stays as it is.'],
  }),
}
export type LetterKind = keyof typeof english
export type LetterValues<Kind extends LetterKind> = Parameters<(typeof english)[Kind]>[0]

const german: typeof english = {
  confirmRegistration: ({ name }) => ({
    subject: 'Bestätige deine E-Mail-Adresse',
    before: [`Hallo ${name},`, 'willkommen bei Tavrik. Nur noch ein Klick, dann kann es losgehen:'],
    link: 'Bestätigen und loslegen',
    after: [
      'Der Link gilt sieben Tage. Falls du dich nicht registriert hast, ignoriere diese Mail einfach: Es passiert nichts.',
    ],
  }),
  alreadyRegistered: ({ name }) => ({
    subject: 'Du hast schon ein Konto',
    before: [
      `Hallo ${name},`,
      'jemand, wahrscheinlich du, wollte sich mit dieser Adresse registrieren. Für sie gibt es schon ein Konto, du kannst dich also einfach anmelden:',
    ],
    link: 'Anmelden',
    after: ['Falls du das Passwort vergessen hast, kannst du dort ein neues wählen.'],
  }),
  confirmAddress: ({ name, email }) => ({
    subject: 'Bestätige deine E-Mail-Adresse',
    before: [
      `Hallo ${name},`,
      `${email} wurde zu einem Tavrik-Konto hinzugefügt. Bitte bestätige, dass die Adresse dir gehört:`,
    ],
    link: 'Adresse bestätigen',
    after: ['Der Link gilt sieben Tage. Falls du nichts davon weißt, ignoriere diese Mail einfach.'],
  }),
  confirmMember: ({ name, email, organization }) => ({
    subject: 'Bestätige deine E-Mail-Adresse',
    before: [
      `Hallo ${name},`,
      `${organization || 'Eine Organisation'} hat für ${email} ein Tavrik-Konto angelegt und verwaltet es. Gehört die Adresse dir? Dann bestätige sie: Von da an bekommt dieses Konto auch, was andere mit dir teilen.`,
    ],
    link: 'Adresse bestätigen',
    after: ['Der Link gilt sieben Tage. Falls du nichts davon weißt, ignoriere diese Mail einfach.'],
  }),
  resetPassword: ({ name }) => ({
    subject: 'Wähle ein neues Passwort',
    before: [`Hallo ${name},`, 'hier kannst du ein neues Passwort für Tavrik wählen:'],
    link: 'Passwort wählen',
    after: [
      'Der Link gilt zwei Stunden und nur einmal. Falls du ihn nicht angefordert hast, bleibt dein Passwort, wie es ist.',
    ],
  }),
  invitation: ({ name, inviter }) => ({
    subject: `${inviter} lädt dich zu Tavrik ein`,
    before: [`Hallo ${name},`, `${inviter} möchte mit dir in Tavrik zusammenarbeiten.`],
    link: 'Einladung annehmen',
    after: ['Der Link gilt dreißig Tage.'],
  }),
  acquisition: ({ name, inviter }) => ({
    subject: `${inviter} bittet dich, einer Organisation beizutreten`,
    before: [
      `Hallo ${name},`,
      `${inviter} möchte, dass eine Organisation dein Tavrik-Konto verwaltet. Ihre Administratoren könnten es dann ändern oder löschen.`,
    ],
    link: 'Anfrage ansehen',
    after: ['Der Link gilt sieben Tage. Wenn du diese Mail ignorierst, bleibt dein Konto, wie es ist.'],
  }),
}

export function writeLetter<Kind extends LetterKind>(
  language: string | undefined,
  kind: Kind,
  values: LetterValues<Kind>,
  address: string,
): Letter {
  const write = (language === 'de' ? german : english)[kind] as (values: LetterValues<Kind>) => Written
  const { subject, before, link, after } = write(values)
  return {
    subject,
    text: [...before, address, ...after].join('\n\n'),
    html: frameHtml(language, [
      ...before.map(text => ({ text })),
      { address, text: link },
      ...after.map(text => ({ text })),
    ]),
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
<html lang="${language === 'de' ? 'de' : 'en'}">
<body style="margin:0;padding:32px 16px;font:16px/1.5 system-ui,sans-serif;color:#1f2937;background:#ffffff">
<div style="max-width:480px;margin:0 auto">
${parts.map(htmlOf).join('\n')}
</div>
</body>
</html>`
