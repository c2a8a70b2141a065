import { expect, onTestFinished, test } from 'vitest'
import { openServer, openWriter, run, settle } from '../../bench/writers/run'

type Writer = ReturnType<typeof openWriter>

function openWriters(lines: readonly string[]) {
  const server = openServer()
  const [mara, jonas] = [openWriter(server, 'mara', 2 ** 32 + 1), openWriter(server, 'jonas', 2 ** 32 + 2)]
  onTestFinished(() => {
    for (const writer of [mara, jonas]) writer.destroy()
  })
  mara.paste(lines)
  settle([mara, jonas])
  return { server, mara, jonas }
}
function partBefore({ findLines, select, press }: Writer, words: string): void {
  const found = findLines().find(({ line }) => line.textContent.includes(words))
  if (!found) throw new Error(`Nobody has written ${words}`)
  select(found.start + found.line.textContent.indexOf(words))
  press('Enter')
}

const line = 'We meet on Monday. Amira brings the samples. Jonas books the room.'
const [monday, samples, room] = ['We meet on Monday. ', 'Amira brings the samples. ', 'Jonas books the room.'] as const
test.each([
  ['at the same place', 'Jonas', 'Jonas', [monday + samples, room]],
  ['at two places', 'Amira', 'Jonas', [monday, samples, room]],
  ['at two places, the other way round', 'Jonas', 'Amira', [monday, samples, room]],
])('a line stands there once when two part it without hearing of each other: %s', (_case, his, hers, expected) => {
  for (const hearsFirst of [true, false])
    for (const isRestarted of [true, false]) {
      const { server, mara, jonas } = openWriters([line])
      jonas.leave()
      partBefore(jonas, his)
      partBefore(mara, hers)
      settle([mara])
      if (isRestarted) server.restart()
      jonas.comeBack(hearsFirst)
      settle([mara, jonas])
      for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(expected)
    }
})

test('a step back brings nothing that stands elsewhere: somebody else has parted the rest of the line since', () => {
  const { mara, jonas } = openWriters([line])
  partBefore(jonas, 'Amira')
  settle([mara, jonas])
  partBefore(mara, 'Jonas')
  settle([mara, jonas])
  jonas.press('Mod-z')
  settle([mara, jonas])
  for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual([monday + samples, room])
  jonas.press('Mod-y')
  settle([mara, jonas])
  for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual([monday, samples, room])
})

/** `npm run bench -- writers` tries new ones. */
test.each([
  ['part lines', ['type', 'split']],
  ['make headings', ['type', 'heading']],
  ['make lists', ['type', 'list']],
  ['do all of it', undefined],
])('nothing is lost, doubled or torn apart while several write and %s', (_case, only) => {
  for (const seed of [1, 2, 3, 4, 5, 6, 1087]) expect([seed, run(seed, { only })]).toEqual([seed, []])
})
