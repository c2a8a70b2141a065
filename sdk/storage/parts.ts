import { defineParts } from '../interfaces'
import { makeMergeHandlers } from './merge'

export default defineParts({ merge: makeMergeHandlers })
