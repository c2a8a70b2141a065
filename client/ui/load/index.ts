export {
  type DataOf,
  type Gaps,
  hasAnswer,
  type Load,
  type Loading,
  load,
  mapResult,
  openUnderNotice,
  type PartialResult,
  partialResult,
} from '#client/core'
export { Empty, NothingFound } from './empty'
export { followCollaborators } from './follow-collaborators'
export { Loaded, Refused } from './loaded'
export { MissingLists } from './missing-lists'
export { Notice } from './notice'
export { findPeopleById } from './people-by-id'
export { PlaceholderImage } from './placeholder-image'
export { Progress } from './progress'
export { Skeleton, SkeletonRows } from './skeleton'
export { Spinner } from './spinner'
