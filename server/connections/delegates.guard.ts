import { defineGuard } from '../routes'
import { isForPersonOnly, makeRefusal } from './delegates'

export default defineGuard(({ name, caller }) => {
  if (caller.delegate && isForPersonOnly(name)) throw makeRefusal()
})
