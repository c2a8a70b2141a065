import { expect, test } from 'vitest'
import { findOtherApps } from './served-apps'

const hosts = { base: 'localhost', quillbrook: 'quillbrook.localhost' }
interface Case {
  hosts: Partial<typeof hosts>
  installed?: string[]
  isBarred?: boolean
}
test.each<[string, Case, string[]]>([
  ['what is served can be added', { hosts }, ['quillbrook']],
  [
    'what the organization bars stays open to its users',
    { hosts, isBarred: true, installed: ['quillbrook'] },
    ['quillbrook'],
  ],
  ['what the organization bars is not offered', { hosts, isBarred: true }, []],
  ['what is not served leads nowhere', { hosts: { base: 'localhost' }, installed: ['quillbrook'] }, []],
  ['a platform that says nothing has all but the hidden one', { hosts: {} }, ['todos', 'chat', 'quillbrook', 'forms']],
])('%s', (_case, { installed = [], isBarred = false, ...given }, expected) => {
  const found = findOtherApps({
    ...given,
    appType: 'base',
    installed: installed.map(appType => ({ appType })),
    canInstall: () => !isBarred,
  })
  expect(found.map(({ type }) => type)).toEqual(expected)
})
