import type { Blocks } from './building-blocks'

const makeBackgroundAccessors = ({ makeLoader, makeCommands }: Blocks) => ({
  ...makeCommands('getDefaultBackground', 'getBackground'),
  currentUser: () => ({ loadBackgrounds: makeLoader('loadForMe', 'BACKGROUNDS', {}) }),
})
export default makeBackgroundAccessors

declare module '#client/store' {
  interface AccessorAreas {
    backgrounds: ReturnType<typeof makeBackgroundAccessors>
  }
}
