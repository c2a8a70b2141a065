import { defineConsequences } from '../consequences'
import { sweepFiles } from './sweep'

export default defineConsequences({
  tell({ runtime, changes }) {
    if (changes.some(({ resource, after }) => resource === 'LIST' && !after)) sweepFiles(runtime)
  },
})
