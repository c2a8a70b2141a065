import { uniqBy } from 'es-toolkit'

/** One `@`, a domain with a dot in it, no blanks: whether somebody reads there shows only a mail. */
export const isEmailAddress = (text: string) =>
  text.length <= 254 && /^[^\s@<>(),;:"\\]+@[^\s@<>(),;:"\\.]+(\.[^\s@<>(),;:"\\.]+)+$/.test(text)

const maxWordLength = 1000
// Bounded: it reads single words of that length.
const addressInWord = /(?!['‘’])[^@]+@[^'‘’?]*[^'‘’?.]/g

/**
 * As people copy them from a mail or a spreadsheet, names and signs between them. Some mail programs put the link behind
 * each, `ana@x.org<mailto:ana@x.org>`, or the address in quotes before it. Mistyped ones are among them.
 */
export const findEmailAddresses = (text: string): string[] =>
  uniqBy(
    text
      .split(/[\s,;:<>"“”„()[\]，；、]+/)
      .flatMap(word => (word.length <= maxWordLength && word.match(addressInWord)) || []),
    email => email.toLowerCase(),
  )
