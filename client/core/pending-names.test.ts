import { expect, test } from 'vitest'
import list from './pending-names?raw'

const sources = import.meta.glob<string>(['/client/**/*.{ts,tsx}', '!/client/core/pending-names*'], {
  eager: true,
  query: '?raw',
  import: 'default',
})
const files = Object.entries(sources)
const code = Object.values(sources).join('\n')

/** The names of one interface. */
const namesIn = (kind: string) =>
  [
    ...(new RegExp(`interface ${kind} \\{(.*?)\\n?\\}`, 's').exec(list)?.[1] ?? '').matchAll(/^ {2}'?([\w-]+)'?:/gm),
  ].map(([, name = '']) => name)

const isOffered = {
  PendingDialogs: (name: string) =>
    code.includes(`defineDialog`) && new RegExp(`interface Dialogs \\{\\s*${name}:`).test(code),
  PendingElements: (name: string) =>
    files.some(([path, source]) => path.endsWith('.elements.ts') && source.includes(`'${name}':`)),
  PendingServices: (name: string) => new RegExp(`\\.factory\\(\\s*'${name}'`).test(code),
}

test.each(Object.entries(isOffered))(
  'what %s lists is still to come, is asked for somewhere, and stands in order',
  (kind, exists) => {
    const names = namesIn(kind)
    expect(names.filter(exists), 'these exist now: delete their lines').toEqual([])
    expect(
      names.filter(name => !new RegExp(`['"]${name}['"]`).test(code)),
      'nobody asks for these any more: delete their lines',
    ).toEqual([])
    expect(names).toEqual(names.toSorted())
  },
)
