export {
  type MoreState,
  type PagedList,
  type PagedListOptions,
  type PagedRecord,
  type PageQuestion,
  pagedList,
  type RecordPage,
} from './paged-list'
