import { defineStorage, whole } from './layout'

/** In memory only: after a restart they may be long over. */
export default defineStorage({ MEETINGS: whole('MEETINGS') })
