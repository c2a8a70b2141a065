import type { Blocks } from './building-blocks'

const makeLinkAccessors = ({ makeCommands }: Blocks) => makeCommands('getLinkMetadata', 'getExternalOembedSnippet')
export default makeLinkAccessors

declare module '#client/store' {
  interface AccessorAreas {
    links: ReturnType<typeof makeLinkAccessors>
  }
}
