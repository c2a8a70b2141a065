import { defineParts } from '../interfaces'
import { makeLocalLists } from './local-lists'

export default defineParts({ localLists: makeLocalLists })
