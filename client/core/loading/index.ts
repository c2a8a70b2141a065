export { findOut } from './find-out'
export { ifRefused } from './if-refused'
export { MissingFileError, missingFileEvent } from './import-files'
export { keepTrying } from './keep-trying'
export { type Load, type LoadHandle, type Loading, load } from './load'
export {
  type DataOf,
  type Gaps,
  isPartialResult,
  mapResult,
  openUnderNotice,
  type PartialResult,
  partialResult,
} from './partial-result'
export { hasAnswer } from './retry-when-connected'
