/**
 * What a form takes from people who may only write. The page keeps to it by itself; the server leaves out or refuses
 * everything else, since anybody can send anything.
 */
import { type FormControl, isInputControl, maxDrawingBytes, usualFileSize } from './controls'
import { controlsOf, type FormPage } from './pages'

/** The ids of the fields that its questions fill. */
export const findFilledIds = (pages: readonly FormPage[]): ReadonlySet<number> =>
  new Set(controlsOf(pages).flatMap(control => (isInputControl(control) ? (control.elementId ?? []) : [])))

export interface FileRule {
  /** In bytes. */
  maxSize: number
  /** Patterns such as "image/*"; none: every type. */
  accept: readonly string[]
}

function ruleOf({ type, maxFileSize, accept }: FormControl): FileRule | undefined {
  if (type === 'drawingInput') return { maxSize: maxDrawingBytes, accept: ['image/png'] }
  if (type !== 'fileInput') return undefined
  const patterns = (accept ?? '').split(',').flatMap(pattern => pattern.trim().toLowerCase() || [])
  return { maxSize: Number.isFinite(maxFileSize) ? (maxFileSize as number) : usualFileSize, accept: patterns }
}

/** Of each question that takes files for this field. */
export const findFileRules = (pages: readonly FormPage[], elementId: number): FileRule[] =>
  controlsOf(pages).flatMap(control => (control.elementId === elementId ? (ruleOf(control) ?? []) : []))

const matches = (pattern: string, mimetype: string) =>
  pattern.endsWith('/*') ? mimetype.startsWith(pattern.slice(0, -1)) : pattern === '*' || pattern === mimetype

/** One of the rules lets it through. */
export const isFileAccepted = (rules: readonly FileRule[], file: { size: number; mimetype: string | null }): boolean =>
  rules.some(
    ({ maxSize, accept }) =>
      file.size <= maxSize &&
      (accept.length === 0 || accept.some(pattern => matches(pattern, file.mimetype?.toLowerCase() ?? ''))),
  )

/** The first part of such a list that names no kind of file; endings of names do not. */
export const findWrongMimetype = (accept: string | null | undefined): string | undefined =>
  accept
    ?.split(',')
    .map(part => part.trim())
    .find(part => !/^(\*|[\w.+-]+\/[\w.+*-]+)$/.test(part))
