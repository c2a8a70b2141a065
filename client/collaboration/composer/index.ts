export type { ChatInputLogic, ComposerPlace, ComposerState, PendingEnrichment } from './composer-state'
