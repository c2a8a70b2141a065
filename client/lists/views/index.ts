/** Apart from the rest of this area: the files of the views, which import that, are found from here. */
export { findListView } from './found-views'
