import { defineElements } from '#client/shell'

const composerElements = defineElements({
  'tavrik-chat-comment-input': () => import('./chat-comment-input').then(file => file.ChatCommentInput),
})
export default composerElements

declare module '#client/shell' {
  interface Elements extends ComposerElements {}
}
type ComposerElements = typeof composerElements
