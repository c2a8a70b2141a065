export { type Load, type Loading, load } from './load'
export { Loaded } from './loaded'
