import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { fragmentName, joinUpdates, lackedBy, openContent } from './content'
import { takeInBesideWords } from './keep-words'

function makeLine(words: string, name = 'paragraph'): Y.XmlElement {
  const line = new Y.XmlElement(name)
  line.insert(0, [new Y.XmlText(words)])
  return line
}
function makePoint(words: string): Y.XmlElement {
  const point = new Y.XmlElement('listItem')
  point.insert(0, [makeLine(words)])
  return point
}
function makeList(...points: string[]): Y.XmlElement {
  const list = new Y.XmlElement('bulletList')
  list.insert(0, points.map(makePoint))
  return list
}
const wordsIn = (text: Y.XmlFragment, index: number) => (text.get(index) as Y.XmlElement).get(0) as Y.XmlText

/** Two devices, and the server between them. */
function meet(ids?: readonly [number, number]) {
  const server = openContent([], { keepsWords: true })
  const stored: Uint8Array[] = []
  function makeDevice(id?: number) {
    const doc = new Y.Doc()
    // What two have put in one place stands there in this order.
    if (id) doc.clientID = id
    const text = doc.getXmlFragment(fragmentName)
    let since = Number.POSITIVE_INFINITY
    return {
      text,
      beAlone() {
        since = Y.getState(doc.store, doc.clientID)
      },
      send() {
        const added = server.add(Y.encodeStateAsUpdate(doc))
        if (added) stored.push(added)
      },
      receive: () =>
        takeInBesideWords(text, lackedBy(Y.encodeStateVector(doc), joinUpdates(stored)), {
          isOurs: ({ client }) => client === doc.clientID,
          isNews: ({ clock }) => clock >= since,
        }),
    }
  }
  const [mara, jonas] = [makeDevice(ids?.[0]), makeDevice(ids?.[1])]
  mara.text.insert(0, [makeLine('Agenda'), makeLine('Three bands')])
  mara.send()
  jonas.receive()
  const exchange = () => {
    for (let round = 0; round < 2; round++)
      for (const device of [mara, jonas]) {
        device.send()
        device.receive()
      }
  }
  return { mara, jonas, exchange }
}

test.each([
  ['a heading', () => makeLine('Three bands', 'heading'), '<heading>Three loud bands play</heading>'],
  [
    'a list, and writes on in it',
    () => makeList('January: Three bands'),
    '<bulletlist><listitem><paragraph>January: Three loud bands play</paragraph></listitem></bulletlist>',
  ],
])('words stay once in a line of which somebody else makes %s, whoever is heard first', (_case, make, line) => {
  for (const whoIsLate of ['writer', 'other', 'writer who sends first'] as const) {
    const { mara, jonas, exchange } = meet()
    mara.beAlone()
    wordsIn(mara.text, 1).insert('Three bands'.length, ' play')
    wordsIn(mara.text, 1).insert('Three '.length, 'loud ')
    // Such as the "1. " that makes a list.
    wordsIn(jonas.text, 1).insert(0, '1.')
    jonas.send()
    jonas.text.delete(1)
    jonas.text.insert(1, [make()])
    if (whoIsLate === 'other') mara.send()
    jonas.send()
    if (whoIsLate === 'writer') mara.receive()
    exchange()
    for (const { text } of [mara, jonas])
      expect([whoIsLate, text.toString()]).toEqual([whoIsLate, `<paragraph>Agenda</paragraph>${line}`])
  }
})

test('of a line that is gone stays what nobody had read, and nothing of what others took away', () => {
  const { mara, jonas, exchange } = meet()
  wordsIn(mara.text, 0).insert('Agenda'.length, ' with a long break at noon')
  jonas.text.delete(0)
  mara.send()
  jonas.send()
  exchange()
  const kept = '<paragraph>with a long break at noon</paragraph>'
  for (const { text } of [mara, jonas]) expect(text.toString()).toBe(`${kept}<paragraph>Three bands</paragraph>`)

  // As somebody does who goes back to an older version.
  jonas.text.delete(0, 2)
  jonas.text.insert(0, [makeLine('Agenda'), makeLine('Three bands')])
  exchange()
  const older = '<paragraph>Agenda</paragraph><paragraph>Three bands</paragraph>'
  for (const { text } of [mara, jonas]) expect(text.toString()).toBe(older)
})

test.each<[string, wasAlone: boolean, order: ('mara' | 'jonas')[]]>([
  ['first', false, ['mara', 'jonas']],
  ['last', false, ['jonas', 'mara']],
  ['last, without a connection', true, ['jonas', 'mara']],
])('points added to a list stay when somebody else makes another kind of list of it: %s', (_case, wasAlone, order) => {
  const { mara, jonas, exchange } = meet()
  mara.text.insert(2, [makeList('Tent', 'Bread')])
  exchange()
  if (wasAlone) mara.beAlone()
  const list = mara.text.get(2) as Y.XmlElement
  list.insert(1, [makePoint('Milk'), makePoint('Br')])
  // Enter within a line writes its rest anew.
  const bread = (list.get(3) as Y.XmlElement).firstChild as Y.XmlElement
  ;(bread.get(0) as Y.XmlText).delete(1, 4)
  list.insert(4, [makePoint('read')])

  const numbered = new Y.XmlElement('orderedList')
  numbered.insert(0, ['Tent', 'Bread'].map(makePoint))
  replace(jonas.text, 2, numbered)
  for (const name of order) ({ mara, jonas })[name].send()
  exchange()
  const points = ['Tent', 'Milk', 'Br', 'Bread'].map(words => `<listitem><paragraph>${words}</paragraph></listitem>`)
  for (const { text } of [mara, jonas])
    expect(String(text.get(2))).toBe(`<orderedlist>${points.join('')}</orderedlist>`)
})

test('points stay that somebody adds to a list while somebody else takes all of it away', () => {
  for (const order of [
    ['mara', 'jonas'],
    ['jonas', 'mara'],
  ] as const) {
    const { mara, jonas, exchange } = meet()
    mara.text.insert(2, [makeList('Tent', 'Bread')])
    exchange()
    const list = mara.text.get(2) as Y.XmlElement
    list.insert(2, [makePoint('Milk'), makePoint('Eggs')])
    jonas.text.delete(2)
    for (const name of order) ({ mara, jonas })[name].send()
    exchange()
    const lines = ['Agenda', 'Three bands', 'Milk', 'Eggs'].map(words => `<paragraph>${words}</paragraph>`)
    for (const { text } of [mara, jonas]) expect(text.toString()).toBe(lines.join(''))
  }
})

/** As the editor does with a line that becomes something else. */
function replace(text: Y.XmlFragment, index: number, ...lines: Y.XmlElement[]): void {
  text.doc?.transact(() => {
    text.delete(index)
    text.insert(index, lines)
  })
}
const makeListWithLineBelow = (words: string) => [makeList(words), makeLine('')]

test.each<[string, Record<'mara' | 'jonas', (text: Y.XmlFragment) => unknown>, string]>([
  [
    'a list of it',
    {
      mara: text => replace(text, 1, ...makeListWithLineBelow('Three bands')),
      jonas: text => replace(text, 1, ...makeListWithLineBelow('Three bands')),
    },
    '<bulletlist><listitem><paragraph>Three bands!</paragraph></listitem></bulletlist><paragraph></paragraph>',
  ],
  [
    'a list of it by a sign',
    {
      mara(text) {
        wordsIn(text, 1).insert(0, '-')
        return () => replace(text, 1, makeList('Three bands'))
      },
      jonas(text) {
        wordsIn(text, 1).insert(0, '*')
        return () => replace(text, 1, makeList('Three bands'))
      },
    },
    '<bulletlist><listitem><paragraph>Three bands!</paragraph></listitem></bulletlist>',
  ],
  [
    'a heading of it, and one writes on',
    {
      mara: text => replace(text, 1, makeLine('Three bands', 'heading')),
      jonas: text => replace(text, 1, makeLine('Our Three bands play', 'heading')),
    },
    '<heading>Our Three bands play!</heading>',
  ],
  [
    'a heading of it, and one had not heard its last word',
    {
      mara(text) {
        wordsIn(text, 1).insert('Three bands'.length, ' play')
        return () => replace(text, 1, makeLine('Three bands play', 'heading'))
      },
      jonas: text => () => replace(text, 1, makeLine('Three bands', 'heading')),
    },
    '<heading>Three bands! play</heading>',
  ],
  [
    'a heading of it, and one writes below it',
    {
      mara: text => replace(text, 1, makeLine('Three bands', 'heading')),
      jonas: text => replace(text, 1, makeLine('Three bands', 'heading'), makeLine('All')),
    },
    '<heading>Three bands!</heading><paragraph>All</paragraph>',
  ],
])('a line stays once when two make %s at the same moment', (_case, changes, expected) => {
  for (const [ids, ...order] of [
    [[1, 2], 'mara', 'jonas'],
    [[2, 1], 'mara', 'jonas'],
    [[1, 2], 'jonas', 'mara'],
    [[2, 1], 'jonas', 'mara'],
  ] as const) {
    const devices = meet(ids)
    const later = order.map(name => {
      const go = changes[name](devices[name].text)
      devices[name].send()
      return () => {
        if (go instanceof Function) go()
        devices[name].send()
      }
    })
    for (const go of later) go()
    // He has not heard of it yet.
    const texts = [...devices.jonas.text.createTreeWalker(type => type instanceof Y.XmlText)] as Y.XmlText[]
    const written = texts.find(({ length }) => length > 'Agenda'.length)
    written?.insert(written.length, '!')
    devices.jonas.receive()
    devices.exchange()
    for (const name of order)
      expect([name, devices[name].text.toString()]).toEqual([name, `<paragraph>Agenda</paragraph>${expected}`])
  }
})

test('a line that two part stands there once, also where their pages say nothing of what they write anew', () => {
  const part = ({ text }: { text: Y.XmlFragment }, at: number) =>
    text.doc?.transact(() => {
      const line = wordsIn(text, 1)
      const rest = line.toString().slice(at)
      line.delete(at, rest.length)
      text.insert(2, [makeLine(rest)])
    })
  for (const places of [
    [6, 6],
    [6, 10],
    [10, 6],
  ] as const) {
    const { mara, jonas, exchange } = meet()
    wordsIn(mara.text, 1).insert('Three bands'.length, ' play all night')
    exchange()
    part(mara, places[0])
    part(jonas, places[1])
    mara.send()
    jonas.send()
    exchange()
    const words = 'Three bands play all night'
    const [first, second] = [...places].sort((one, other) => one - other) as [number, number]
    const lines = [words.slice(0, first), words.slice(first, second), words.slice(second)].filter(Boolean)
    for (const { text } of [mara, jonas])
      expect(text.toString()).toBe(['Agenda', ...lines].map(line => `<paragraph>${line}</paragraph>`).join(''))
  }
})
