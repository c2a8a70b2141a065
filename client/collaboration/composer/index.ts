export { ChatCommentInput } from './chat-comment-input'
export type { ChatInputLogic, ComposerPlace, ComposerState, PendingEnrichment } from './composer-state'
export { followAnswered } from './composer-state'
export { offerPeople } from './offer-people'
