/** `MultilineTextService`: makes several entries of one pasted text, deeper ones below the others. */
import type { NewEntry } from '#contract/entries'
import { createUUID } from '#shared/utils/random'

const splittingStrategies = {
  newline: 'newline',
  doubleNewline: 'doubleNewline',
  listIndicator: 'listIndicator',
  auto: 'auto',
} as const
export type SplittingStrategy = keyof typeof splittingStrategies

export interface TextBlock {
  text: string
  /** In levels. */
  indentation: number
}
export interface TextLineEntry {
  targetDepth: number
  entry: NewEntry
}

const listIndicator = /^(\s*)[*+-](?:\s+|$)/
/** Blanks before a line end go with it, those behind it are the next line's. */
const lineEnds = /(?<![^\S\r\n])(?:[^\S\r\n]*(?:\r\n|\r|\n))+/
const emptyLines = /(?<![^\S\r\n])(?:[^\S\r\n]*(?:\r\n|\r|\n)){2,}/

const startsWithListIndicator = (line: string): boolean => listIndicator.test(line)
const linesOf = (text: string): string[] => text.split(/\r\n|\r|\n/)
const isMultiline = (text: string): boolean => linesOf(text).length > 1

function joinToLists(lines: readonly string[]): string[] {
  const blocks: string[] = []
  for (const line of lines) {
    if (!blocks.length || startsWithListIndicator(line)) blocks.push(line.replace(listIndicator, '$1'))
    else blocks.push(`${blocks.pop()}\n${line}`)
  }
  return blocks
}

function splitTextIntoBlocks(text: string, strategy: string): string[] {
  if (strategy === 'auto')
    return splitTextIntoBlocks(text, startsWithListIndicator(text) ? 'listIndicator' : 'doubleNewline')
  const split = {
    newline: () => text.split(lineEnds),
    doubleNewline: () => text.split(emptyLines),
    listIndicator: () => joinToLists(text.split(lineEnds)),
  }[strategy]
  if (!split) throw new Error(`splitTextIntoBlocks: Unkown Strategy (${strategy})`)
  return split().filter(block => block.trim())
}

function indentationOf(block: string): number {
  const tabs = /^\t*/.exec(block)?.[0].length ?? 0
  const blanks = /^ */.exec(block)?.[0].length ?? 0
  return tabs || Math.floor(blanks / 4)
}

const getTextAndIndentationPerLine = ({
  text,
  splittingStrategy = 'auto',
}: {
  text: string
  splittingStrategy?: SplittingStrategy
}): TextBlock[] =>
  splitTextIntoBlocks(text, splittingStrategy).map(block => ({ text: block.trim(), indentation: indentationOf(block) }))

interface Wrapping {
  text: string
  splittingStrategy?: SplittingStrategy
  baseDepth?: number
  listId: number
  /** Where an entry keeps its text, and what says that it is a subentry. */
  primaryKey: string
  connectedKey: string
}

export const MultilineTextService = {
  splittingStrategies,
  isMultiline,
  isMultilineWithListIndicators: (text: string): boolean =>
    isMultiline(text) && startsWithListIndicator(linesOf(text)[0] ?? ''),
  startsWithListIndicator,
  getTextAndIndentationPerLine,
  convertTextToSubentryWrappers({
    text,
    splittingStrategy,
    baseDepth = 0,
    listId,
    primaryKey,
    connectedKey,
  }: Wrapping): TextLineEntry[] {
    const strategy = typeof splittingStrategy === 'string' ? splittingStrategy : 'auto'
    const depth = Number.isFinite(baseDepth) ? baseDepth : 0
    return getTextAndIndentationPerLine({ text, splittingStrategy: strategy }).map(block => {
      const entry: NewEntry = { listId, uuid: createUUID() }
      return {
        targetDepth: depth + block.indentation,
        entry: Object.assign(entry, { [primaryKey]: block.text, [connectedKey]: true }),
      }
    })
  },
}
