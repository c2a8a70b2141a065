/** One `@`, a domain with a dot in it, no blanks: whether somebody reads there shows only a mail. */
export const isEmailAddress = (text: string) =>
  text.length <= 254 && /^[^\s@<>(),;:"\\]+@[^\s@<>(),;:"\\.]+(\.[^\s@<>(),;:"\\.]+)+$/.test(text)

/** As people copy them from a mail or a spreadsheet, names and signs between them. Mistyped ones are among them. */
export const findEmailAddresses = (text: string): string[] => text.match(/[^\s,;<>"]+@[^\s,;<>"]+/g) ?? []
