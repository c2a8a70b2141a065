import { defineElements } from '#client/shell'

const feedElements = defineElements({
  'tavrik-user-feed': () => import('./screens').then(file => file.screens.UserFeed()),
  'tavrik-entry-feed': () => import('./screens').then(file => file.screens.EntryFeed()),
})
export default feedElements

declare module '#client/shell' {
  interface Elements extends FeedElements {}
}
type FeedElements = typeof feedElements
