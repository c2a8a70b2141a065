export type { ErrorDialogService } from './error-dialog-service'
export { describeError, getTranslatedErrorMessage, nameError } from './error-words'
export { nameChange } from './queued-changes'
export { makeSending } from './sending'
