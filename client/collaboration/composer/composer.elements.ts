import { defineElements } from '#client/shell'

const composerElements = defineElements({
  'tavrik-chat-comment-input': () => import('./screens').then(file => file.screens.ChatCommentInput()),
})
export default composerElements

declare module '#client/shell' {
  interface Elements extends ComposerElements {}
}
type ComposerElements = typeof composerElements
