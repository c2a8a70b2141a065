import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { withinEffort } from '#shared/utils/effort'
import { makeRandom } from '#shared/utils/random'
import { openServer, openWriter, run, settle } from '../../bench/writers/run'
import { sharedIn } from './schema/shared-text'
import { revertTo } from './versions/revert'

type Writer = ReturnType<typeof openWriter>

function openWriters(lines: readonly string[], ids = { mara: 1, jonas: 2 }) {
  const server = openServer()
  const mara = openWriter(server, 'mara', 1000 + ids.mara)
  const jonas = openWriter(server, 'jonas', 1000 + ids.jonas)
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
const endOf = ({ findLines }: Writer, words: string) =>
  (findLines().find(({ line }) => line.textContent === words)?.start ?? 0) + words.length
/** Those of a point below another one begin with '>'. */
const readLevels = ({ editor, findLines }: Writer) =>
  findLines().map(({ line, start }) => `${editor.state.doc.resolve(start).depth > 3 ? '> ' : ''}${line.textContent}`)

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

test('a point that somebody begins without a connection stays below the one before it when the list becomes another one', () => {
  for (const hearsFirst of [true, false])
    for (const key of ['Mod-Shift-7', 'Mod-Shift-8']) {
      const { mara, jonas } = openWriters(['Milk', 'Cups', 'Bye.'])
      const selectList = () => mara.select(1, (mara.findLines()[1]?.start ?? 0) + 'Cups'.length)
      selectList()
      mara.press('Mod-Shift-8')
      settle([mara, jonas])
      jonas.leave()
      jonas.select((jonas.findLines()[0]?.start ?? 0) + 'Milk'.length)
      jonas.press('Enter')
      jonas.type('Beans')
      selectList()
      mara.press(key)
      settle([mara])
      jonas.comeBack(hearsFirst)
      settle([mara, jonas])
      for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(['Milk', 'Beans', 'Cups', 'Bye.'])
    }
})

test.each([
  ['below another point', 'Cups', 'Tab', ['Milk', 'Drinks', '> Tea', '> Coffee', 'Cups', '> Beans']],
  [
    'above the points below which it began',
    'Coffee',
    'Shift-Tab',
    ['Milk', 'Drinks', '> Tea', '> Coffee', 'Beans', 'Cups'],
  ],
  ['with those behind it', 'Tea', 'Shift-Tab', ['Milk', 'Drinks', '> Tea', 'Beans', '> Coffee', 'Cups']],
])(
  'a point keeps the level on which it began when somebody else makes another list of it: %s',
  (_case, above, key, expected) => {
    for (const hearsFirst of [true, false]) {
      const { mara, jonas } = openWriters(['Milk', 'Drinks', 'Tea', 'Coffee', 'Cups', 'Bye.'])
      mara.select(1, endOf(mara, 'Cups'))
      mara.press('Mod-Shift-8')
      mara.select(endOf(mara, 'Tea'), endOf(mara, 'Coffee'))
      mara.press('Tab')
      settle([mara, jonas])
      jonas.leave()
      jonas.select(endOf(jonas, above))
      jonas.press('Enter')
      jonas.press(key)
      jonas.type('Beans')
      mara.select(1, endOf(mara, 'Cups'))
      mara.press('Mod-Shift-7')
      settle([mara])
      jonas.comeBack(hearsFirst)
      settle([mara, jonas])
      for (const writer of [mara, jonas]) expect(readLevels(writer)).toEqual([...expected, 'Bye.'])
    }
  },
)

test.each(['letter by letter', 'after the empty point', 'at once'])(
  'points whose words arrive %s stay in the list of which somebody else makes another one',
  way => {
    const cases = [true, false].flatMap(hearsFirst =>
      [true, false].map(isBegunBefore => ({ hearsFirst, isBegunBefore })),
    )
    for (const { hearsFirst, isBegunBefore } of cases)
      for (const isRestarted of [true, false]) {
        const { server, mara, jonas } = openWriters(['Milk', 'Cups', 'Bye.'])
        mara.select(1, endOf(mara, 'Cups'))
        mara.press('Mod-Shift-8')
        settle([mara, jonas])
        mara.press('Mod-Shift-7')
        if (!isBegunBefore) settle([mara])
        if (way !== 'letter by letter') jonas.leave()
        jonas.select(endOf(jonas, 'Cups'))
        jonas.press('Enter')
        for (const letter of 'Drinks') jonas.type(letter)
        jonas.press('Enter')
        jonas.press('Tab')
        if (way === 'after the empty point') jonas.comeBack(hearsFirst)
        for (const letter of 'Tea') jonas.type(letter)
        if (way === 'at once') jonas.comeBack(hearsFirst)
        if (hearsFirst) jonas.hear()
        jonas.send()
        settle([mara])
        if (isRestarted) server.restart()
        settle([mara, jonas])
        for (const writer of [mara, jonas])
          expect(readLevels(writer)).toEqual(['Milk', 'Cups', 'Drinks', '> Tea', 'Bye.'])
      }
  },
)

test('a point stays in the list in which it is shown when somebody takes the one above it out', () => {
  const { mara, jonas } = openWriters(['Milk', 'Cups', 'Bye.'])
  mara.select(1)
  mara.press('Mod-Shift-7')
  jonas.select(endOf(jonas, 'Cups'))
  jonas.press('Mod-Shift-8')
  settle([mara, jonas])
  mara.select(1)
  mara.press('Mod-Shift-7')
  settle([mara, jonas])
  for (const { editor } of [mara, jonas])
    expect(editor.state.doc.children.map(({ type }) => type.name)).toEqual(['paragraph', 'orderedList', 'paragraph'])
})

test('a point leaves its list while somebody else goes on above it', () => {
  for (const ids of [
    { mara: 1, jonas: 2 },
    { mara: 2, jonas: 1 },
  ]) {
    const { mara, jonas } = openWriters(['Alpha', 'Beta', 'Cups', 'Gamma', 'Bye.'], ids)
    mara.select(1, endOf(mara, 'Gamma'))
    mara.press('Mod-Shift-8')
    mara.select(endOf(mara, 'Beta'), endOf(mara, 'Cups'))
    mara.press('Tab')
    settle([mara, jonas])
    mara.select(endOf(mara, 'Alpha'))
    jonas.select(endOf(jonas, 'Beta'))
    for (const [hers, his] of [
      [() => mara.press('Enter'), () => jonas.press('Shift-Tab')],
      [() => mara.type('Anna'), () => jonas.press('Enter')],
      [() => mara.press('Enter'), () => jonas.type('Bodo')],
      [() => mara.type('Arno'), () => {}],
    ] as const) {
      hers()
      his()
      settle([mara, jonas])
    }
    for (const writer of [mara, jonas])
      expect(readLevels(writer)).toEqual(['Alpha', 'Anna', 'Arno', 'Beta', 'Bodo', '> Cups', 'Gamma', 'Bye.'])
  }
})

test('the second line of a point stays when somebody makes a heading of it, and somebody else takes the first one out', () => {
  for (const hearsFirst of [true, false]) {
    const { server, mara, jonas } = openWriters(['Milk', 'Bye.'])
    mara.select(1)
    mara.press('Mod-Shift-8')
    mara.select((mara.findLines()[0]?.start ?? 0) + 'Milk'.length)
    mara.paste(['', 'Cups'])
    settle([mara, jonas])
    jonas.leave()
    jonas.select(jonas.findLines()[0]?.start ?? 0)
    jonas.press('Mod-Alt-1')
    mara.press('Mod-Alt-1')
    settle([mara])
    // His store has heard of hers when he opens the document again, and still waits for the server's answer.
    const stored = Y.mergeUpdates([server.read(), Y.encodeStateAsUpdate(jonas.doc)])
    const again = openWriter({ ...server, read: () => stored }, 'jonas', 1003)
    onTestFinished(again.destroy)
    expect(again.getWords()).toEqual(['Milk', 'Cups', 'Bye.'])
    jonas.comeBack(hearsFirst)
    settle([mara, jonas, again])
    for (const writer of [mara, jonas]) expect(writer.getWords().filter(Boolean)).toEqual(['Milk', 'Cups', 'Bye.'])
  }
})

test.each([
  ['becomes a list', 'Mod-Shift-8', [line]],
  ['becomes a heading', 'Mod-Alt-1', [line]],
  ['is parted', 'Enter', ['We meet', line.slice('We meet'.length)]],
])('a line that %s outlasts a change that comes twice, and a device that offers all it has', (_case, key, expected) => {
  const { server, mara, jonas } = openWriters([line])
  const known = Y.encodeStateVector(mara.doc)
  mara.select(1 + 'We meet'.length)
  mara.press(key)
  const change = Y.encodeStateAsUpdate(mara.doc, known)
  settle([mara, jonas])
  server.take(change, null)
  const heard = Y.encodeStateVector(mara.doc)
  jonas.goToEnd()
  jonas.type('!')
  settle([mara, jonas])
  for (const lacked of [heard, Y.encodeStateVector(jonas.doc)])
    server.take(Y.encodeStateAsUpdate(jonas.doc, lacked), null)
  settle([mara, jonas])
  for (const writer of [mara, jonas]) {
    const words = writer.getWords().map(each => each.replace('!', ''))
    expect(words.slice(0, expected.length)).toEqual(expected)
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

test('a line that somebody has joined to another one and gone on writing in keeps its order when somebody else parts that one', () => {
  for (const hearsFirst of [true, false]) {
    const { mara, jonas } = openWriters([monday + samples, room])
    jonas.leave()
    partBefore(jonas, 'Amira')
    mara.select(mara.findLines()[1]?.start ?? 0)
    mara.press('Backspace')
    mara.select((mara.findLines()[0]?.start ?? 0) + monday.length + samples.length + 'Jonas '.length)
    mara.type('gladly ')
    settle([mara])
    jonas.comeBack(hearsFirst)
    settle([mara, jonas])
    for (const writer of [mara, jonas])
      expect(writer.getWords()).toEqual([monday, `${samples}Jonas gladly books the room.`])
  }
})

test.each([
  ['the next one stays', false],
  ['the next one becomes a heading', true],
])(
  'what somebody goes on to write below a line stays below its lower half when somebody else parts it: %s',
  (_case, isHeading) => {
    for (const ids of [
      { mara: 1, jonas: 2 },
      { mara: 2, jonas: 1 },
    ]) {
      const { server, mara, jonas } = openWriters([monday + samples, room], ids)
      jonas.leave()
      const [first] = jonas.findLines()
      jonas.select((first?.start ?? 0) + monday.length + samples.length)
      jonas.press('Enter')
      jonas.type('By train.')
      partBefore(mara, 'Amira')
      mara.select(endOf(mara, room))
      if (isHeading) mara.press('Mod-Alt-2')
      settle([mara])
      server.restart()
      jonas.comeBack(true)
      settle([mara, jonas])
      for (const writer of [mara, jonas])
        expect(writer.getWords().filter(Boolean)).toEqual([monday, samples, 'By train.', room])
    }
  },
)

test('a heading and what somebody goes on to write below it stay below both halves of a line that somebody else parts', () => {
  for (const ids of [
    { mara: 1, jonas: 2 },
    { mara: 2, jonas: 1 },
  ]) {
    const { mara, jonas } = openWriters([monday + samples, room, 'Bye.'], ids)
    jonas.leave()
    jonas.select(endOf(jonas, room))
    jonas.press('Mod-Alt-2')
    jonas.press('Enter')
    jonas.type('By train.')
    partBefore(mara, 'Amira')
    settle([mara])
    jonas.comeBack(true)
    settle([mara, jonas])
    for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual([monday, samples, room, 'By train.', 'Bye.'])
  }
})

test('a thousand lines that meet one of somebody else take few steps: the server refuses what takes too many', () => {
  for (const ids of [
    { mara: 1, jonas: 2 },
    { mara: 2, jonas: 1 },
  ]) {
    const { server, mara, jonas } = openWriters(['Milk', 'Cups'], ids)
    jonas.leave()
    for (const writer of [jonas, mara]) {
      writer.select(endOf(writer, 'Cups'))
      writer.press('Enter')
    }
    const lines = Array.from({ length: 1000 }, (_, index) => `Line ${index}`)
    jonas.paste(lines)
    mara.type('Bye.')
    settle([mara])
    const { take } = server
    server.take = (update, from) => withinEffort(100_000, () => take(update, from))
    jonas.comeBack(false)
    settle([mara, jonas])
    expect(mara.getWords().filter(words => words !== 'Bye.')).toEqual(['Milk', 'Cups', ...lines])
  }
})

test('a line that somebody has put elsewhere stays together when somebody else parts it', () => {
  for (const isMoverAway of [true, false])
    for (const hearsFirst of [true, false]) {
      const { mara, jonas } = openWriters([monday + samples, room, 'Bye.'])
      const away = isMoverAway ? jonas : mara
      away.leave()
      jonas.select(1, endOf(jonas, monday + samples))
      const taken = jonas.cut()
      jonas.select(endOf(jonas, 'Bye.'))
      jonas.press('Enter')
      jonas.put(taken)
      partBefore(mara, 'Amira')
      settle([isMoverAway ? mara : jonas])
      away.comeBack(hearsFirst)
      settle([mara, jonas])
      for (const writer of [mara, jonas]) expect(writer.getWords().join('')).toBe(`${room}Bye.${monday}${samples}`)
    }
})

test('a line that two put elsewhere stands there once, also where the server has just opened the document', () => {
  const { server, mara, jonas } = openWriters(['Milk', 'Cups', 'Bye.'])
  jonas.leave()
  for (const [writer, place] of [
    [mara, 'Cups'],
    [jonas, 'Bye.'],
  ] as const) {
    writer.select(1, endOf(writer, 'Milk'))
    const taken = writer.cut()
    writer.select(endOf(writer, place))
    writer.put(taken)
  }
  settle([mara])
  server.restart()
  jonas.comeBack(true)
  settle([mara, jonas])
  for (const writer of [mara, jonas]) expect(writer.getWords().join('').split('Milk')).toHaveLength(2)
})

test('letters stay where they are typed in a line that somebody has joined to one which somebody else puts behind it', () => {
  for (const hearsFirst of [true, false]) {
    const { mara, jonas } = openWriters(['Milk.', 'Bye.'])
    jonas.leave()
    jonas.select(1, endOf(jonas, 'Milk.'))
    const taken = jonas.cut()
    jonas.goToEnd()
    jonas.put(taken)
    mara.select(mara.findLines()[1]?.start ?? 0)
    mara.press('Backspace')
    settle([mara])
    jonas.comeBack(hearsFirst)
    settle([mara, jonas])
    mara.select(1 + 'By'.length)
    mara.type('by')
    settle([mara, jonas])
    for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(['Bybye.Milk.'])
  }
})

test('what somebody goes on to write behind a line stays there when somebody else joins the next one to it', () => {
  for (const hearsFirst of [true, false])
    for (const ids of [
      { mara: 1, jonas: 2 },
      { mara: 2, jonas: 1 },
    ]) {
      const { mara, jonas } = openWriters([line, 'Bye.'], ids)
      jonas.leave()
      jonas.select((jonas.findLines()[0]?.start ?? 0) + line.length)
      jonas.type(' Or Mara. ')
      mara.select(mara.findLines()[1]?.start ?? 0)
      mara.press('Backspace')
      settle([mara])
      jonas.comeBack(hearsFirst)
      settle([mara, jonas])
      for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual([`${line} Or Mara. Bye.`])
    }
})

function remove({ findLines, select, cut }: Writer, words: string): void {
  const found = findLines().find(({ line }) => line.textContent.includes(words))
  const start = (found?.start ?? 0) + (found?.line.textContent.lastIndexOf(words) ?? 0)
  select(start, start + words.length)
  cut()
}
test.each([
  ['goes', false, [monday, room]],
  ['stands there once when it comes back', true, [monday + samples, room]],
])('what somebody removes from a line that somebody else parts %s', (_case, isTakenBack, expected) => {
  for (const hearsFirst of [true, false]) {
    const { mara, jonas } = openWriters([line])
    jonas.leave()
    remove(jonas, samples)
    if (isTakenBack) jonas.press('Mod-z')
    partBefore(mara, 'Amira')
    settle([mara])
    jonas.comeBack(hearsFirst)
    settle([mara, jonas])
    for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(expected)
  }
})

test('what somebody removes from a line that somebody else puts elsewhere stays away, and stands there once when it comes back', () => {
  for (const isRemoverAway of [true, false])
    for (const hearsFirst of [true, false]) {
      const { mara, jonas } = openWriters([line, 'Bye.'])
      const away = isRemoverAway ? jonas : mara
      away.leave()
      remove(jonas, samples)
      mara.select(1, endOf(mara, line))
      const taken = mara.cut()
      mara.goToEnd()
      mara.put(taken)
      settle([isRemoverAway ? mara : jonas])
      away.comeBack(hearsFirst)
      settle([mara, jonas])
      for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(['', `Bye.${monday}${room}`])
      jonas.press('Mod-z')
      settle([mara, jonas])
      for (const writer of [mara, jonas]) expect(writer.getWords().join('').split(samples)).toHaveLength(2)
    }
})

test('what somebody types in words that somebody else has just put elsewhere goes there', () => {
  for (const isMoved of [false, true]) {
    const { mara, jonas } = openWriters([line, 'Bye.'])
    jonas.select((jonas.findLines()[0]?.start ?? 0) + line.length)
    jonas.type(' Or Mara.')
    for (const _letter of ' Or Mara.') jonas.send()
    if (isMoved) {
      const { start = 0 } = mara.findLines()[0] ?? {}
      mara.select(start + monday.length + samples.length, start + line.length)
      const words = mara.cut()
      mara.goToEnd()
      mara.put(words)
    } else partBefore(mara, 'Jonas')
    for (const _letter of ' Or Mara.') mara.hear()
    const expected = isMoved
      ? [monday + samples, `Bye.${room} Or Mara.`]
      : [monday + samples, `${room} Or Mara.`, 'Bye.']
    if (isMoved) settle([mara, jonas])
    expect(mara.getWords()).toEqual(expected)
    partBefore(mara, 'Or')
    settle([mara, jonas])
    const words = expected.flatMap(each => (each.includes(' Or') ? [each.replace('Or Mara.', ''), 'Or Mara.'] : [each]))
    for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(words)
  }
})

test.each<[string, (mara: Writer) => void]>([
  ['makes a heading of', ({ press }) => press('Mod-Alt-1')],
  ['joins', ({ press }) => press('Backspace')],
  [
    'cuts and pastes',
    mara => {
      const { start = 0, line } = mara.findLines()[1] ?? {}
      mara.select(start, start + (line?.content.size ?? 0))
      const words = mara.cut()
      mara.goToEnd()
      mara.put(words)
    },
  ],
])('letters keep their order for whoever is typing them while somebody else %s their line', (_case, change) => {
  const { mara, jonas } = openWriters(['Hello.', line, 'Bye.'])
  jonas.select((jonas.findLines()[1]?.start ?? 0) + monday.length + samples.length)
  jonas.type('Or Mara. ')
  jonas.send()
  mara.hear()
  mara.select(mara.findLines()[1]?.start ?? 0)
  change(mara)
  while (jonas.hasWork() || mara.hasWork()) {
    for (const each of [mara, jonas]) {
      each.send()
      each.hear()
    }
    // The first one is in her hands for a moment. What is cut comes along once it is pasted, letter by letter.
    if (_case !== 'cuts and pastes') expect(jonas.getWords().join('|')).toContain('r Mara. ')
  }
  for (const writer of [mara, jonas]) expect(writer.getWords().join('|')).toContain('. Or Mara. Jonas')
})

test('words stay whole for whoever is typing them while somebody else types at the same place', () => {
  for (const ids of [
    { mara: 1, jonas: 2 },
    { mara: 2, jonas: 1 },
  ]) {
    const { mara, jonas } = openWriters([], ids)
    jonas.type('Milk, ')
    settle([mara, jonas])
    mara.goToEnd()
    jonas.type('cups, ')
    mara.type('tea, ')
    while (jonas.hasWork() || mara.hasWork())
      for (const each of [mara, jonas]) {
        each.send()
        each.hear()
        expect(jonas.getWords().join('|')).toContain('cups, ')
        expect(mara.getWords().join('|')).toContain('tea, ')
      }
    for (const writer of [mara, jonas]) expect(writer.getWords()[0]).toMatch(/^Milk, (cups, tea|tea, cups), $/)
  }
})

const press = (key: string) => (writer: Writer) => {
  writer.select(1)
  writer.press(key)
}
const removeAgain = (writer: Writer) => remove(writer, 'again ')
const [withAgain, without] = ['We meet again on Monday.', 'We meet on Monday.']
test.each<[string, string[], (mara: Writer) => void, (jonas: Writer) => void, before: string[], after: string[]]>([
  [
    'takes a word that somebody else has put elsewhere since',
    [without],
    mara => {
      mara.select(1 + 'We meet '.length)
      mara.type('again ')
    },
    jonas => {
      jonas.select(1, 1 + withAgain.length)
      const words = jonas.cut()
      jonas.goToEnd()
      jonas.put(words)
    },
    ['', `Bye: ${without}`],
    ['', `Bye: ${withAgain}`],
  ],
  [
    'brings a word into the heading of somebody else',
    [withAgain],
    removeAgain,
    press('Mod-Alt-1'),
    [withAgain],
    [without],
  ],
  ['from a heading brings no word that is gone', [withAgain], press('Mod-Alt-1'), removeAgain, [without], [without]],
  ['from a list brings no word that is gone', [withAgain], press('Mod-Shift-8'), removeAgain, [without], [without]],
  [
    'over a whole text joins no words to it that somebody else has begun in its place',
    [without],
    mara => {
      mara.editor.commands.selectAll()
      mara.cut()
    },
    jonas => jonas.type('Tea'),
    ['Tea', without, 'Bye: '],
    ['Tea'],
  ],
  ['from two lines brings no word that is gone', [withAgain], press('Enter'), removeAgain, [without], ['', without]],
])('a step back %s, and one forward as well', (_case, lines, act, other, before, after) => {
  const { mara, jonas } = openWriters([...lines, 'Bye: '])
  sharedIn(mara.editor.state).undoManager.stopCapturing()
  for (const [writer, change] of [
    [mara, act],
    [jonas, other],
  ] as const) {
    change(writer)
    settle([mara, jonas])
  }
  for (const [key, expected] of [
    ['Mod-z', before],
    ['Mod-y', after],
    ['Mod-z', before],
  ] as const) {
    mara.press(key)
    settle([mara, jonas])
    for (const writer of [mara, jonas]) expect(writer.getWords().slice(0, expected.length)).toEqual(expected)
  }
})

function putLast(writer: Writer, place: number): void {
  const { start = 0, line } = writer.findLines().at(-1) ?? {}
  writer.select(start, start + (line?.content.size ?? 0))
  const words = writer.cut()
  writer.select(place)
  writer.put(words)
}
test.each<[string, (mara: Writer) => void, string[]]>([
  ['pastes in the midst of a line', mara => putLast(mara, 1 + 'Milk '.length), ['Milk Byeand cups', '']],
  [
    'pastes further up, and goes on in the line that is left empty',
    mara => {
      putLast(mara, 1)
      mara.goToEnd()
      mara.type('Tea')
    },
    ['ByeMilk and cups', 'Tea'],
  ],
  [
    'writes behind a word that was removed and taken back',
    mara => {
      remove(mara, 'Milk ')
      mara.press('Mod-z')
      mara.select(1 + 'Milk '.length)
      mara.type('or tea ')
    },
    ['Milk or tea and cups', 'Bye'],
  ],
])('what somebody %s stays there', (_case, change, expected) => {
  const { mara, jonas } = openWriters(['Milk and cups', 'Bye'])
  sharedIn(mara.editor.state).undoManager.stopCapturing()
  change(mara)
  settle([mara, jonas])
  for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(expected)
})

test('everybody sees what somebody sees who writes alone', () => {
  for (const seed of [2, 28, 128, 179, 183]) expect([seed, run(seed, { isAlone: true })]).toEqual([seed, []])
})

const ordered = [931010, 931018, 931035, 931216]
/** `npm run bench -- writers` tries new ones. */
test.each<[string, string[] | undefined, number[]]>([
  ['part lines', ['type', 'split'], ordered],
  ['make headings', ['type', 'heading'], ordered],
  ['make lists', ['type', 'list'], ordered],
  ['part, join and list lines', ['type', 'split', 'join', 'heading', 'list', 'bold'], ordered],
  [
    'do all but indent and clear lines',
    ['type', 'split', 'join', 'remove', 'heading', 'list', 'bold', 'paste', 'move', 'undo', 'redo'],
    [
      830128, 830455, 860054, 902001, 903379, 903681, 850427, 850818, 850148, 860501, 860701, 900265, 901337, 902068,
      903136, 903290, 906091, 906494, 900218, 902804, 902850, 900155, 905335, 961061, 962029, 964309, 941145,
    ],
  ],
  ['do all of it', undefined, [912369057, 914103103, 999250, 999299, 999355, 999374, 1000376, 1108103, 974525406]],
])('nothing is lost, doubled, torn apart or out of order while several write and %s', (_case, only, seeds) => {
  for (const seed of [1, 2, 3, 4, 5, 6, 1087, ...seeds]) expect([seed, run(seed, { only })]).toEqual([seed, []])
})

test('a caret at the end of a line stays behind its words when somebody else joins the next line to them', () => {
  for (const last of ['', '!']) {
    const { mara, jonas } = openWriters(['Milk', 'Cups', 'Bye.'])
    jonas.select(1 + 'Milk'.length)
    jonas.type(last)
    settle([mara, jonas])
    mara.select(mara.findLines()[1]?.start ?? 0)
    mara.press('Backspace')
    settle([mara, jonas])
    mara.type(', ')
    settle([mara, jonas])
    jonas.type(' up')
    settle([mara, jonas])
    for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual([`Milk${last} up, Cups`, 'Bye.'])
  }
})

test('a letter that is typed again within a line stays where it was typed', () => {
  const { mara, jonas } = openWriters(['Milk and cups', 'Bye.'])
  const place = 1 + 'Milk'.length
  for (let times = 1; times <= 3; times++) {
    mara.select(place)
    mara.type('!')
    settle([mara, jonas])
    for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(['Milk! and cups', 'Bye.'])
    mara.select(place, place + 1)
    mara.press('Backspace')
    settle([mara, jonas])
  }
})

test.each([
  ['whole words stay', 'We meet ', 'at noon. ', ['Hello.', 'at noon. ', 'Bye.']],
  ['the end of a word does', 'We mee', 't at noon. ', ['Hello.', 't at noon. ', 'Bye.']],
])('of what somebody goes on to type in a line that somebody else removes %s', (_case, known, typed, expected) => {
  for (const isAway of [true, false])
    for (const isFirst of [true, false]) {
      const { mara, jonas } = openWriters(['Hello.', '', 'Bye.'])
      jonas.select(jonas.findLines()[1]?.start ?? 0)
      jonas.type(known)
      settle([mara, jonas])
      if (isAway) jonas.leave()
      jonas.type(typed)
      for (const _letter of isFirst ? typed : '') jonas.send()
      mara.select(endOf(mara, 'Hello.'), endOf(mara, known))
      mara.cut()
      settle([mara])
      if (isAway) jonas.comeBack(isFirst)
      settle([mara, jonas])
      for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(expected)
    }
})

test('the end of a word goes to where somebody else pastes the line that they had cut before they heard of it', () => {
  const { mara, jonas } = openWriters(['Hello.', '', 'Bye.'])
  jonas.select(jonas.findLines()[1]?.start ?? 0)
  jonas.type('Cup')
  settle([mara, jonas])
  jonas.type('s and tea.')
  mara.select(endOf(mara, 'Hello.'), endOf(mara, 'Cup'))
  const taken = mara.cut()
  settle([mara, jonas])
  mara.goToEnd()
  mara.put(taken)
  settle([mara, jonas])
  for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(['Hello.', '', 'Bye.', 'Cups and tea.'])
})

test('words that somebody types in a line of which they have not heard that it is gone stay when they make a heading of it', () => {
  const { mara, jonas } = openWriters(['Hello.', '', 'Bye.'])
  jonas.select(jonas.findLines()[1]?.start ?? 0)
  jonas.type('We meet ')
  settle([mara, jonas])
  mara.select(endOf(mara, 'Hello.'), endOf(mara, 'We meet '))
  mara.cut()
  settle([mara])
  jonas.select(endOf(jonas, 'We meet '))
  jonas.type('at noon. ')
  for (const _letter of 'at noon. ') jonas.send()
  jonas.press('Mod-Alt-1')
  jonas.send()
  settle([mara, jonas])
  for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(['Hello.', 'at noon. ', 'Bye.'])
})

/** She knows the first letter of a word when she changes the line in which it is being typed. */
test.each<[string, (mara: Writer, hear: () => void) => void, string[]]>([
  [
    'makes a heading of the line and takes that back',
    (mara, hear) => {
      press('Mod-Alt-1')(mara)
      hear()
      mara.press('Mod-z')
    },
    ['new Milk', 'Bye.'],
  ],
  [
    'joins two lines and makes a heading of them',
    (mara, hear) => {
      mara.select(mara.findLines()[1]?.start ?? 0)
      mara.press('Backspace')
      hear()
      press('Mod-Alt-1')(mara)
    },
    ['Milk new Bye.'],
  ],
])('a word stays whole when somebody else %s while it is being typed', (_case, change, expected) => {
  for (const ids of [
    { mara: 1, jonas: 2 },
    { mara: 2, jonas: 1 },
  ]) {
    const isBehind = expected.length === 1
    const { mara, jonas } = openWriters([isBehind ? 'Milk ' : 'Milk', 'Bye.'], ids)
    sharedIn(mara.editor.state).undoManager.stopCapturing()
    jonas.select(isBehind ? endOf(jonas, 'Milk ') : 1)
    jonas.type('new ')
    jonas.send()
    mara.hear()
    change(mara, () => {
      for (const _letter of 'ew ') {
        jonas.send()
        mara.hear()
      }
    })
    settle([mara, jonas])
    for (const writer of [mara, jonas]) expect(writer.getWords().filter(Boolean)).toEqual(expected)
  }
})

test.each<[string, (mara: Writer) => void, (jonas: Writer) => void, expected: string]>([
  [
    'a row and a column that two add at once are whole, and nobody goes on repairing them',
    ({ editor }) => editor.commands.addColumnAfter(),
    ({ editor }) => editor.commands.addRowAfter(),
    'Milk|Tea|||||',
  ],
  [
    'what somebody writes in a new row stands below its heading when somebody else adds a column before that',
    writer => {
      writer.select(endOf(writer, 'Milk'))
      writer.editor.commands.addColumnAfter()
    },
    writer => {
      writer.editor.commands.addRowAfter()
      writer.editor.commands.goToNextCell()
      writer.editor.commands.goToNextCell()
      writer.type('and cups')
    },
    'Milk||Tea|||and cups|',
  ],
  [
    'what somebody writes in a table that somebody else removes stands below',
    ({ editor }) => editor.commands.deleteTable(),
    writer => writer.type(' and cups'),
    '|and cups',
  ],
])('in tables %s', (_case, hers, his, expected) => {
  for (const hearsFirst of [true, false]) {
    const { mara, jonas } = openWriters([])
    const cells = ['Milk', 'Tea'].map(words => ({
      type: 'tableCell',
      content: [{ type: 'paragraph', content: [{ type: 'text', text: words }] }],
    }))
    mara.editor.commands.insertContent({ type: 'table', content: [{ type: 'tableRow', content: cells }] })
    settle([mara, jonas])
    jonas.leave()
    for (const writer of [mara, jonas]) writer.select(endOf(writer, 'Tea'))
    hers(mara)
    his(jonas)
    settle([mara])
    jonas.comeBack(hearsFirst)
    settle([mara, jonas])
    for (const writer of [mara, jonas])
      expect(
        writer
          .getWords()
          .map(words => words.trim())
          .join('|'),
      ).toBe(expected)
  }
})

test.each<[string, (mara: Writer) => void, expected: string]>([
  ['the row above it', ({ editor }) => editor.commands.deleteRow(), 'Title|Milk|Tea, and more|'],
  ['the line before the table', ({ editor }) => editor.commands.deleteTable(), 'Title, and more|'],
  [
    'the cell before it',
    writer => {
      writer.editor.commands.addColumnBefore()
      writer.editor.commands.goToPreviousCell()
      writer.type('Tin')
      writer.select(endOf(writer, 'Cups'))
      writer.editor.commands.deleteColumn()
    },
    'Title||Tea|Tin, and more|Pots|',
  ],
])('whoever writes in a row that somebody else removes goes on in %s', (_case, remove, expected) => {
  const { mara, jonas } = openWriters(['Title'])
  const rowOf = (...all: string[]) => ({
    type: 'tableRow',
    content: all.map(words => ({
      type: 'tableCell',
      content: [{ type: 'paragraph', content: [{ type: 'text', text: words }] }],
    })),
  })
  mara.editor.commands.insertContentAt(endOf(mara, 'Title') + 1, {
    type: 'table',
    content: [rowOf('Milk', 'Tea'), rowOf('Cups', 'Pots')],
  })
  settle([mara, jonas])
  for (const writer of [mara, jonas]) writer.select(endOf(writer, 'Cups'))
  remove(mara)
  settle([mara, jonas])
  jonas.type(', and more')
  settle([mara, jonas])
  for (const writer of [mara, jonas]) expect(writer.getWords().join('|')).toBe(expected)
})

test('whoever goes back to a version has the lines of that again, and no others, also where somebody has removed some', () => {
  const lines = ['Hello.', 'Milk', 'Cups', 'Tea', 'Bye.']
  for (const isOwn of [true, false]) {
    const { mara, jonas } = openWriters(lines)
    const version = Y.encodeStateAsUpdate(mara.doc)
    const remover = isOwn ? mara : jonas
    remover.select(endOf(remover, 'Hello.'), endOf(remover, 'Tea'))
    remover.press('Backspace')
    remover.cut()
    settle([mara, jonas])
    revertTo(mara.doc, version)
    settle([mara, jonas])
    for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(lines)
  }
})

test.each<[string, (mara: Writer, version: Uint8Array) => void, before: string[], after: string[]]>([
  ['joins two lines', mara => mara.press('Backspace'), ['Milk', 'Cups', 'Tea', 'Bye.'], ['MilkCups', 'Tea', 'Bye.']],
  [
    'goes back to a version that had more lines',
    (mara, version) => {
      mara.select(endOf(mara, 'Milk'), endOf(mara, 'Tea'))
      mara.cut()
      sharedIn(mara.editor.state).undoManager.stopCapturing()
      revertTo(mara.doc, version)
    },
    ['Milk', 'Bye.'],
    ['Milk', 'Cups', 'Tea', 'Bye.'],
  ],
])('whoever %s can take that back and do it again', (_case, act, before, after) => {
  const { mara, jonas } = openWriters(['Milk', 'Cups', 'Tea', 'Bye.'])
  sharedIn(mara.editor.state).undoManager.stopCapturing()
  mara.select(mara.findLines()[1]?.start ?? 0)
  act(mara, Y.encodeStateAsUpdate(mara.doc))
  for (const [key, expected] of [
    ['', after],
    ['Mod-z', before],
    ['Mod-y', after],
    ['Mod-z', before],
  ] as const) {
    if (key) mara.press(key)
    settle([mara, jonas])
    for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual(expected)
  }
})

test('words that have several marks follow what others write beside them', () => {
  const { mara, jonas } = openWriters([line])
  mara.select(1, 1 + monday.length)
  for (const key of ['Mod-b', 'Mod-i']) mara.press(key)
  settle([mara, jonas])
  jonas.select(endOf(jonas, line))
  jonas.type(' Bye.')
  settle([mara, jonas])
  for (const writer of [mara, jonas]) expect(writer.getWords()).toEqual([`${line} Bye.`])
})

const makeTable = (...rows: string[][]) => ({
  type: 'table',
  content: rows.map(cells => ({
    type: 'tableRow',
    content: cells.map(text => ({
      type: 'tableCell',
      content: [{ type: 'paragraph', ...(text && { content: [{ type: 'text', text }] }) }],
    })),
  })),
})

test.each(['deleteRow', 'deleteColumn'] as const)(
  'words that somebody types in a table stay when somebody else has not heard of them yet: %s',
  command => {
    const { mara, jonas } = openWriters(['Title'])
    mara.editor.commands.insertContentAt(endOf(mara, 'Title') + 1, makeTable(['Milk', 'Tea'], ['Cups', 'Pots']))
    settle([mara, jonas])
    for (const writer of [mara, jonas]) writer.select(endOf(writer, 'Pots'))
    for (const letter of ' and pans') {
      jonas.type(letter)
      jonas.send()
    }
    mara.editor.commands[command]()
    settle([mara, jonas])
    for (const writer of [mara, jonas]) expect(writer.getWords()).toContain(' and pans')
  },
)

/** The places behind the words of each cell. */
function readCells({ editor }: Writer): { words: string; end: number }[][] {
  const rows: { words: string; end: number }[][] = []
  editor.state.doc.descendants((node, place) => {
    if (node.type.name !== 'tableRow') return
    const cells: { words: string; end: number }[] = []
    node.forEach((cell, offset) => {
      cells.push({ words: cell.textContent, end: place + 3 + offset + cell.textContent.length })
    })
    rows.push(cells)
  })
  return rows
}
/** Each value names the column and the row in which it was written. */
function runTable(seed: number): string[] {
  const random = makeRandom(seed)
  const { server, mara, jonas } = openWriters([])
  const amira = openWriter(server, 'amira', random.pick([900, 1100]))
  onTestFinished(amira.destroy)
  const writers = [mara, jonas, amira]
  mara.editor.commands.insertContent(makeTable(['-', 'c1', 'c2'], ['r1', '', ''], ['r2', '', '']))
  settle(writers)
  let count = 2
  const written = new Set<string>()
  const change = (writer: Writer) => {
    const cells = readCells(writer)
    const [row, column] = [random.below(cells.length), random.below(cells[0]?.length ?? 0)]
    const { words = '', end = 0 } = cells[row]?.[column] ?? {}
    const write = (row: number, column: number, name: string) => {
      writer.select(readCells(writer)[row]?.[column]?.end ?? 0)
      writer.type(name)
    }
    writer.select(end)
    const { commands } = writer.editor
    const what = random.below(6)
    if (what === 0 && commands.addColumnAfter()) write(0, column + 1, `c${++count}`)
    else if (what === 1 && commands.addRowAfter()) write(row + 1, 0, `r${++count}`)
    else if (what === 2 && column && cells[0]?.[2]) commands.deleteColumn()
    else if (what === 3 && row && cells[2]) commands.deleteRow()
    else if (what > 3 && row && column && !words) {
      const value = `${cells[0]?.[column]?.words}${cells[row]?.[0]?.words}`
      written.add(value)
      writer.type(value)
    }
  }
  const faults: string[] = []
  for (let round = 0; round < 3; round++) {
    for (const writer of writers) if (random.below(2)) writer.leave()
    for (let step = 0; step < 6; step++) change(random.pick(writers))
    for (const writer of writers) if (!writer.isOnline()) writer.comeBack(random.below(2) === 0)
    settle(writers)
    const [cells = [], ...others] = writers.map(readCells)
    if (others.some(each => JSON.stringify(each) !== JSON.stringify(cells))) faults.push('They differ')
    const [head = [], ...rows] = cells
    if (head.some(({ words }) => !words)) faults.push('A column is too much')
    for (const [first, ...values] of rows)
      for (const [index, { words }] of values.entries()) {
        const expected = `${head[index + 1]?.words}${first?.words}`
        if (words.replaceAll(expected, '')) faults.push(`${words} stands at ${expected}`)
      }
    const all = mara.getWords().join()
    const isThere = (name: string) =>
      [...head, ...rows.flatMap(([first]) => first ?? [])].some(each => each.words === name)
    for (const value of written)
      if (!all.includes(value) && (value.match(/[cr]\d+/g) ?? []).every(isThere)) faults.push(`${value} is gone`)
  }
  return faults
}
test('values keep their columns and rows while several add and remove these', () => {
  for (let seed = 1; seed <= 12; seed++) expect([seed, runTable(seed)]).toEqual([seed, []])
})
