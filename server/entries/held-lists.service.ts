import { defineService } from '../service'
import { heldLists } from './held-lists'

/** Lists that nobody uses leave memory. */
export default defineService(({ database, own }) => {
  const cleaning = setInterval(() => heldLists(database).leaveUnused(), 30_000)
  own(() => clearInterval(cleaning))
})
