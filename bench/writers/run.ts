/**
 * Two to four people write in one document, with and without a connection. Each of their words exists once, so that what is
 * lost, doubled or torn apart has a name.
 */
import { Awareness, applyAwarenessUpdate, encodeAwarenessUpdate } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { joinUpdates, lackedBy, openContent } from '#shared/documents/content'
import { openDocument, readDocument } from '#shared/documents/lines'
import { makeRandom, type Random } from '#shared/utils/random'
import { sharedIn } from '../../client/documents/schema/shared-text'
import { openEditor } from './editor'

const names = ['ada', 'bo', 'cy', 'dee']

/** Words that were typed, by whether somebody has taken them away since. */
type Fate = 'stays' | 'may go'

interface Neighbours {
  before?: string | undefined
  after?: string | undefined
}

/** The server, and how each device hears of the others. */
export function openServer() {
  let content = openContent([], { isMeeting: true })
  const stored: Uint8Array[] = []
  const listeners = new Set<{ hear(update: Uint8Array): void }>()
  return {
    listeners,
    read: () => joinUpdates(stored),
    getContent: () => content,
    /** All that it knows of what was moved stands in the document. */
    restart() {
      content = openContent([joinUpdates(stored)], { isMeeting: true })
    },
    take(update: Uint8Array, from: unknown) {
      const added = content.add(update)
      if (!added) return
      stored.push(added)
      for (const each of listeners) if (each !== from || content.hasWordsPutBack()) each.hear(added)
    },
  }
}
type Server = ReturnType<typeof openServer>

export function openWriter(server: Server, name: string, clientID: number) {
  const doc = openDocument([], 'stored')
  doc.clientID = clientID
  const awareness = new Awareness(doc)
  if (server.getContent().countLetters()) Y.applyUpdate(doc, server.read(), 'stored')
  const editor = openEditor(doc, awareness, name)
  // What is taken back at once must not depend on how busy the machine is.
  sharedIn(editor.editor.state).undoManager.captureTimeout = Number.POSITIVE_INFINITY
  let isOnline = true
  const unsent: Uint8Array[] = []
  let unheard: Uint8Array[] = []
  doc.on('update', (update: Uint8Array, origin: unknown) => {
    if (origin !== 'server' && origin !== 'stored') unsent.push(update)
  })
  const link = { hear: (update: Uint8Array) => void (isOnline && unheard.push(update)) }
  server.listeners.add(link)
  const takeIn = (update: Uint8Array) => Y.applyUpdate(doc, update, 'server')
  return {
    ...editor,
    name,
    awareness,
    doc,
    isOnline: () => isOnline,
    hasWork: () => isOnline && unsent.length + unheard.length > 0,
    send() {
      const update = isOnline && unsent.shift()
      if (update) server.take(update, link)
    },
    hear() {
      const update = isOnline && unheard.shift()
      if (update) takeIn(update)
    },
    leave() {
      isOnline = false
    },
    /** What was written meanwhile goes as one change, before or after this device hears of the others. */
    comeBack(hearsFirst: boolean) {
      isOnline = true
      unheard = []
      const sendAll = () => {
        if (unsent.length) server.take(joinUpdates(unsent.splice(0)), link)
      }
      if (!hearsFirst) sendAll()
      takeIn(lackedBy(Y.encodeStateVector(doc), server.read()))
      sendAll()
    },
    destroy() {
      editor.destroy()
      awareness.destroy()
      doc.destroy()
    },
  }
}
type Writer = ReturnType<typeof openWriter>

/** Until nobody has anything to tell. */
export function settle(writers: readonly Writer[]): void {
  while (writers.some(writer => writer.hasWork()))
    for (const writer of writers) {
      writer.send()
      writer.hear()
    }
}

const wordsIn = (lines: readonly string[]) => lines.flatMap(line => line.match(/[a-z]+\d+/g) ?? [])

interface Run {
  random: Random
  /** What somebody has put elsewhere goes with a step back, until the next one brings it to its former place. */
  moved: Map<Writer, Set<string>>
  fates: Map<string, Fate>
  /** Between which words each was written. Nobody has put any of them elsewhere. */
  neighbours: Map<string, Neighbours>
  /** Words that were typed right behind another one, as its end: they go with that. */
  endings: Map<string, string>
  /** A new word of this person. */
  makeWord(writer: Writer): string
}

/** Nobody goes on behind the first letters of a word that somebody else is typing. */
const endsWithWord = (text: string, { fates }: Run) => {
  const last = /[a-z]+\d*$/.exec(text)?.[0]
  return last === undefined || fates.has(last)
}
/** Where a word begins or ends, or a line. */
function pickPlace({ findLines }: Writer, run: Run): number {
  const { line, start } = run.random.pick(findLines())
  const text = line.textBetween(0, line.content.size, '', '￼')
  const ends = endsWithWord(text, run) ? [text.length] : []
  const places = [0, ...ends, ...[...text.matchAll(/ /g)].map(({ index }) => index + 1)]
  return start + run.random.pick(places)
}
const pickLine = ({ findLines }: Writer, random: Random) => random.pick(findLines())

/** What somebody may do, and how often. */
const steps: Record<string, [often: number, act: (writer: Writer, run: Run) => void]> = {
  type: [
    8,
    (writer, run) => {
      const { random, makeWord, endings } = run
      const { $head, head } = writer.editor.state.selection
      const canGoOn = endsWithWord($head.parent.textBetween(0, $head.parentOffset, '', '￼'), run)
      // A step back may have selected words, which would be replaced.
      writer.select(random.below(2) || !canGoOn ? pickPlace(writer, run) : head)
      const { $head: place } = writer.editor.state.selection
      let [former] = /[a-z]+\d+$/.exec(place.parent.textBetween(0, place.parentOffset, '', '￼')) ?? []
      for (let count = random.below(3); count >= 0; count--) {
        const word = makeWord(writer)
        if (former) endings.set(word, former)
        former = undefined
        writer.type(`${word} `)
      }
    },
  ],
  split: [
    5,
    (writer, run) => {
      writer.select(pickPlace(writer, run))
      writer.press('Enter')
    },
  ],
  join: [
    2,
    (writer, { random }) => {
      writer.select(pickLine(writer, random).start)
      writer.press('Backspace')
    },
  ],
  remove: [
    1,
    (writer, { random, fates }) => {
      const { line, start } = pickLine(writer, random)
      const found = [...line.textContent.matchAll(/[a-z]+\d+ ?/g)].filter(([word]) => fates.has(word.trim()))
      if (!found.length || line.childCount > 1) return
      const { 0: word, index } = random.pick(found)
      fates.set(word.trim(), 'may go')
      writer.select(start + index, start + index + word.length)
      writer.press('Backspace')
      writer.cut()
    },
  ],
  heading: [
    1,
    (writer, run) => {
      writer.select(pickPlace(writer, run))
      writer.press('Mod-Alt-1')
    },
  ],
  list: [
    1,
    (writer, run) => {
      writer.select(pickPlace(writer, run))
      writer.press(run.random.pick(['Mod-Shift-8', 'Mod-Shift-7']))
    },
  ],
  indent: [
    2,
    (writer, run) => {
      writer.select(pickPlace(writer, run))
      writer.press(run.random.pick(['Tab', 'Shift-Tab']))
    },
  ],
  /** Also across lines. */
  clear: [
    1,
    (writer, run) => {
      const [start, end] = [pickPlace(writer, run), pickPlace(writer, run)].sort((one, other) => one - other)
      const words = writer.editor.state.doc.textBetween(start ?? 0, end ?? 0, '|', '|').match(/[a-z]+\d*/g) ?? []
      if (words.length > 6 || !words.every(word => run.fates.has(word))) return
      for (const word of words) run.fates.set(word, 'may go')
      writer.select(start ?? 0, end)
      writer.cut()
    },
  ],
  bold: [
    1,
    (writer, { random }) => {
      const { line, start } = pickLine(writer, random)
      writer.select(start, start + line.content.size)
      writer.press('Mod-b')
      // Else the next word would take the place of the line.
      writer.select(start)
    },
  ],
  paste: [
    1,
    (writer, run) => {
      const { random, makeWord } = run
      writer.select(pickPlace(writer, run))
      writer.paste(Array.from({ length: 1 + random.below(3) }, () => `${makeWord(writer)} ${makeWord(writer)} `))
    },
  ],
  move: [
    1,
    (writer, run) => {
      const { random, moved, fates } = run
      const { line, start } = pickLine(writer, random)
      // Somebody may be about to type another one right before it.
      const words = [...fates.keys()].filter(word => line.textContent.includes(word))
      moved.set(writer, new Set([...(moved.get(writer) ?? []), ...words]))
      writer.select(start, start + line.content.size)
      const cut = writer.cut()
      writer.select(pickPlace(writer, run))
      writer.put(cut)
    },
  ],
  undo: [1, (writer, run) => stepBack(writer, run, 'Mod-z')],
  redo: [1, (writer, run) => stepBack(writer, run, 'Mod-y')],
}

/** Takes back only what this person did. */
function stepBack(writer: Writer, { fates, moved }: Run, key: string): void {
  // The first letters of another word may stand right before it.
  const findWords = () => [...fates.keys()].filter(word => writer.getWords().some(line => line.includes(word)))
  const before = findWords()
  writer.press(key)
  const after = new Set(findWords())
  for (const word of before) {
    if (after.has(word)) continue
    if (!word.startsWith(writer.name) && fates.get(word) === 'stays' && !moved.get(writer)?.has(word))
      throw new Error(`${writer.name} took back ${word}`)
    fates.set(word, 'may go')
  }
}

/** After others, words need not stand where they were written. */
const keepingOrder = new Set(['type', 'split', 'heading', 'bold', 'join', 'list', 'indent'])

/** Of the words that this person has written since there were so many. */
function noteNeighbours(writer: Writer, { fates, neighbours }: Run, former: number): void {
  const words = wordsIn(writer.getWords()).filter(word => fates.has(word))
  for (const word of [...fates.keys()].slice(former)) {
    const place = words.indexOf(word)
    neighbours.set(word, { before: words[place - 1], after: words[place + 1] })
  }
}

function findDisorder(words: readonly string[], { neighbours }: Run): string[] {
  const places = new Map(words.map((word, place) => [word, place]))
  const isBehind = (word = '', next = '') => (places.get(word) ?? -1) > (places.get(next) ?? words.length)
  return [...neighbours].flatMap(([word, { before, after }]) => [
    ...(isBehind(before, word) ? [`${word} stands before ${before}`] : []),
    ...(isBehind(word, after) ? [`${after} stands before ${word}`] : []),
  ])
}

export interface RunOptions {
  /** Without it, all of them. */
  only?: readonly string[] | undefined
  /** The others read: all of them see what this one sees. */
  isAlone?: boolean
  isTold?: boolean
}

/** Answers with what went wrong. */
export function run(seed: number, { only, isAlone = false, isTold = false }: RunOptions = {}): string[] {
  const random = makeRandom(seed)
  const fates = new Map<string, Fate>()
  const faults: string[] = []
  // All of one length: none begins with another one.
  let count = 100
  const made: Run = {
    random,
    fates,
    moved: new Map(),
    neighbours: new Map(),
    endings: new Map(),
    makeWord(writer) {
      const word = `${writer.name}${++count}`
      fates.set(word, 'stays')
      return word
    },
  }
  const server = openServer()
  const writers = names
    .slice(0, 2 + random.below(3))
    .map((name, index) => openWriter(server, name, 1000 + ((index * 7919 + seed * 31) % 100_003)))
  const choices = Object.entries(steps).flatMap(([name, [often]]) =>
    only && !only.includes(name) ? [] : Array.from({ length: often }, () => name),
  )
  const isOrdered = choices.every(name => keepingOrder.has(name))
  const tell = (words: string) => isTold && console.log(words)
  const show = (writer: Writer) => tell(`    ${writer.name}: ${writer.getWords().join('|')}`)
  /** What is written otherwise than this person sees it, others see so, and this one after the next change. */
  const checkWritten = ({ name, doc, editor }: Writer, when: string) => {
    const written = editor.schema.nodeFromJSON(readDocument(doc))
    if (!written.eq(editor.state.doc)) faults.push(`${when}: ${name} sees\n${editor.state.doc}\ninstead of\n${written}`)
  }
  const act = (writer: Writer, name: string) => {
    // A pause, or a caret that is put elsewhere: each is a step of its own to take back.
    sharedIn(writer.editor.state).undoManager.stopCapturing()
    const former = fates.size
    steps[name]?.[1](writer, made)
    if (isOrdered) noteNeighbours(writer, made, former)
    tell(`  ${writer.name} ${name}`)
    show(writer)
    checkWritten(writer, name)
    for (const other of writers)
      if (other !== writer && other.isOnline() && writer.isOnline())
        applyAwarenessUpdate(other.awareness, encodeAwarenessUpdate(writer.awareness, [writer.doc.clientID]), 'sockets')
  }
  function check(when: string): void {
    const [first, ...others] = writers as [Writer, ...Writer[]]
    const text = JSON.stringify(first.editor.getJSON())
    for (const other of others)
      if (JSON.stringify(other.editor.getJSON()) !== text)
        faults.push(`${when}: ${first.name} and ${other.name} differ`)
    const stored = server.getContent().read().text.split('\n')
    const words = wordsIn(stored)
    if (words.join() !== wordsIn(first.getWords()).join()) faults.push(`${when}: the server has another text`)
    const times = new Map<string, number>()
    for (const word of words) times.set(word, (times.get(word) ?? 0) + 1)
    for (const [word, often] of times) {
      if (often > 1) faults.push(`${when}: ${word} stands there ${often} times`)
      if (!fates.has(word)) faults.push(`${when}: ${word} was never written`)
    }
    for (const [word, fate] of fates) {
      const mayGo = fate === 'may go' || fates.get(made.endings.get(word) ?? '') === 'may go'
      if (!mayGo && !times.has(word)) faults.push(`${when}: ${word} is gone`)
    }
    for (const fault of findDisorder(words, made)) faults.push(`${when}: ${fault}`)
    tell(`${when}: ${stored.join('|')}`)
  }
  function checkShown({ editor, getWords }: Writer): void {
    const [text, words] = [JSON.stringify(editor.getJSON()), getWords().join('|')]
    settle(writers)
    const changed = writers.find(each => JSON.stringify(each.editor.getJSON()) !== text)
    if (changed) faults.push(`${changed.name} sees\n${changed.getWords().join('|')}\ninstead of\n${words}`)
  }
  try {
    const [first] = writers as [Writer]
    first.paste(Array.from({ length: 3 }, () => Array.from({ length: 5 }, () => made.makeWord(first)).join(' ')))
    if (isOrdered) noteNeighbours(first, made, 0)
    settle(writers)
    for (let round = 1; round <= 4 && !faults.length; round++) {
      server.restart()
      for (const writer of writers) if (!isAlone && random.below(3) === 0) writer.leave()
      tell(`round ${round}, without a connection: ${writers.flatMap(each => (each.isOnline() ? [] : each.name))}`)
      for (let step = 0; step < 8; step++) {
        act(isAlone ? first : random.pick(writers), random.pick(choices))
        if (isAlone) checkShown(first)
        for (let times = random.below(4); times > 0; times--) {
          const writer = random.pick(writers)
          if (random.below(2)) writer.send()
          else writer.hear()
        }
      }
      for (const writer of writers) if (!writer.isOnline()) writer.comeBack(random.below(2) === 0)
      settle(writers)
      check(`round ${round}`)
    }
  } catch (error) {
    faults.push(String((error as Error).stack ?? error))
    for (const writer of writers) show(writer)
  }
  for (const writer of writers) writer.destroy()
  return faults
}
