import { uniqBy } from 'es-toolkit'

/** One `@`, a domain with a dot in it, no blanks: whether somebody reads there shows only a mail. */
export const isEmailAddress = (text: string) =>
  text.length <= 254 && /^[^\s@<>(),;:"\\]+@[^\s@<>(),;:"\\.]+(\.[^\s@<>(),;:"\\.]+)+$/.test(text)

/**
 * As people copy them from a mail or a spreadsheet, names and signs between them. Some mail programs put the link behind
 * each, `ana@x.org<mailto:ana@x.org>`, or the address in quotes before it. Mistyped ones are among them.
 */
export const findEmailAddresses = (text: string): string[] =>
  uniqBy(
    text.match(/(?!['‘’])[^\s@,;:<>"“”„()[\]，；、]+@[^\s,;:<>"“”„()[\]，；、'‘’?]*[^\s,;:<>"“”„()[\]，；、'‘’?.]/g) ??
      [],
    email => email.toLowerCase(),
  )
