import { expect, test } from 'vitest'
import { isMomentToReload } from './reload-watch'

const at = (name: string, listShortId?: string) => ({ name, listShortId })

test.each([
  ['going home', at('list', 'a'), at('index'), true],
  ['leaving home', at('index'), at('inbox'), true],
  ['going to another list', at('list.entry', 'a'), at('list', 'b'), true],
  ['opening an entry', at('list', 'a'), at('list.entry', 'a'), false],
  ['going from a list to a folder', at('list', 'a'), at('workspace'), false],
])('%s after a long rest', (_case, from, to, reloads) => expect(isMomentToReload('long rest', from, to)).toBe(reloads))
