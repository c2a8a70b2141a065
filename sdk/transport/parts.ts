import { defineParts } from '../interfaces'
import { makeSocketService } from './socket-service'

export default defineParts({ SocketService: makeSocketService })
