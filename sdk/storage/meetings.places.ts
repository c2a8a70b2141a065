import { definePlaces, whole } from './places'

/** In memory only: after a restart they may be long over. */
export default definePlaces({ MEETINGS: whole('MEETINGS') })
