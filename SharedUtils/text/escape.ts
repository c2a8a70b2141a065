/** Texts that are put into HTML or into a pattern's replacement. */

const entities: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
  '/': '&#x2F;',
  ';': '&#59;',
}
const characters: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(entities).map(([character, entity]) => [entity, character]),
)

/** Stored values may hold anything, whatever their type says. */
function asText(value: unknown): string {
  if (typeof value === 'string') return value
  if (value !== undefined && value !== null)
    console.warn('TavrikControlsShared: Expected argument to be a string. Got', typeof value)
  return ''
}

/** In one pass: what a replacement produces is not looked at again. */
export const unescapeHtml = (text: string | null | undefined): string =>
  asText(text).replace(/&(?:amp|lt|gt|quot|#39|#x2F|#59);/g, entity => characters[entity] ?? entity)

/** For text between tags only: quotes stay as they are. Escaping an escaped text changes nothing. */
export const escapeHtml = (text: string | null | undefined): string =>
  unescapeHtml(text).replace(/[&<>]/g, character => entities[character] ?? character)

/** For words that somebody typed: what looks escaped among them stays as it was typed. */
export const toMarkup = (words: string): string =>
  words.replace(/[&<>\u00a0]/g, character => (character === '\u00a0' ? '&nbsp;' : (entities[character] ?? character)))
export const asParagraph = (text: string): string => text && `<p>${toMarkup(text).replaceAll('\n', '<br>')}</p>`

/** Also breaks the double braces that templates fill in. */
export const escapeHtmlAndTemplateMarkup = (text: string | null | undefined): string =>
  escapeHtml(asText(text).replaceAll('{{', '[[').replaceAll('}}', ']]'))

/** Makes a text stand for itself where a pattern's replacement is expected. */
export const escapeRegExpReplacement = (text: string | null | undefined): string => (text ?? '').replaceAll('$', '$$$$')
