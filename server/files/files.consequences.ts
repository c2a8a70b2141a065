import { defineConsequences } from '../consequences'
import { sweepFiles } from './sweep'

const mayHoldFiles: readonly string[] = ['LIST', 'WORKSPACE', 'LIST_ENTRY']

export default defineConsequences({
  tell({ runtime, changes }) {
    if (changes.some(({ resource, after }) => !after && mayHoldFiles.includes(resource))) sweepFiles(runtime)
  },
})
