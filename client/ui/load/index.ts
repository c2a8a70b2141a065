export { Empty, NothingFound } from './empty'
export { followCollaborators } from './follow-collaborators'
export { type Load, type Loading, load } from './load'
export { Loaded, Refused } from './loaded'
export { MissingLists } from './missing-lists'
export { Notice } from './notice'
export {
  type DataOf,
  type Gaps,
  mapResult,
  openUnderNotice,
  type PartialResult,
  partialResult,
} from './partial-result'
export { findPeopleById } from './people-by-id'
export { PlaceholderImage } from './placeholder-image'
export { Progress } from './progress'
export { hasAnswer, retryWhenConnected } from './retry-when-connected'
export { Skeleton, SkeletonRows } from './skeleton'
export { Spinner } from './spinner'
