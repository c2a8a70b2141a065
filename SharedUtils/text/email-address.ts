/** One `@`, a domain with a dot in it, no blanks: whether somebody reads there shows only a mail. */
export const isEmailAddress = (text: string) =>
  text.length <= 254 && /^[^\s@<>(),;:"\\]+@[^\s@<>(),;:"\\.]+(\.[^\s@<>(),;:"\\.]+)+$/.test(text)
