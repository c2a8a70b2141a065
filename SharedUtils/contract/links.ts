/** What the server finds out about an address outside, since a page may not read other sites. */
import { commands, requests, type } from '#contract/define'

/** Plain texts. */
export interface LinkMetadata {
  title?: string
  description?: string
  /** The address of a picture. */
  image?: string
}

export const maxAddressLength = 2000
export const isWebAddress = (text: string): boolean =>
  text.length <= maxAddressLength && /^https?:\/\/\S+$/i.test(text) && URL.canParse(text)
export const webAddress = { type: 'string', customCheck: isWebAddress } as const

export const linkRequests = requests({
  /** No metadata for what is no page, or says nothing of itself. */
  'POST links/metadata': { body: { url: webAddress }, answer: type<{ metadata?: LinkMetadata }>() },
  /** A frame, a picture, or else a link with the page's title. */
  'POST links/embed': { isOpenToGuests: true, body: { url: webAddress }, answer: type<{ html: string }>() },
})

export const linkCommands = commands({
  getLinkMetadata: { params: { url: webAddress }, result: linkRequests['POST links/metadata'].answer },
  getExternalOembedSnippet: { params: { url: webAddress }, result: linkRequests['POST links/embed'].answer },
})

declare module '#contract/define' {
  interface Requests extends LinkRequests {}
  interface Commands extends LinkCommands {}
}
type LinkRequests = typeof linkRequests
type LinkCommands = typeof linkCommands
