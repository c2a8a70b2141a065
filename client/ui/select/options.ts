/** What people choose from: any records at all, with what tells them apart and how they are written. */
import { groupBy } from 'es-toolkit'
import type { ComponentChildren } from 'preact'
import { anyStringMatches, closestFirst, type TextKey, text } from '#client/core'

export type Choices<T> = Identified<T> &
  Titled<T> & {
    options: readonly T[]
    title?: string
    titleTranslateId?: TextKey
    /** Grows the list, such as by a new category. */
    createOption?: () => Promise<T>
    createButtonText?: string
    createOptionButtonTranslateId?: TextKey
    /** Groups with whole numbers for keys come first, in their order; the others as they appear. */
    groupBy?: (keyof T & string) | ((option: T) => string | number | null)
    /** Without a title a group has no heading. */
    getTitleForGroup?: (group: string) => string | null | undefined
    /** A line below the heading that explains the group. */
    getHintForGroup?: (group: string) => string | null | undefined
    getIconClassNamesForOption?: (option: T) => string | null | undefined
    /** Instead of icon classes: a face, the icon of a list in its colour. */
    drawIconForOption?: (option: T) => ComponentChildren
    /** A search finds it by this text too, such as the title of its group. */
    getAlsoFoundBy?: (option: T) => string
    getSubTitleForOption?: (option: T) => string | null | undefined
    /** What tells it from others of the same name, while the pointer rests there. */
    getTipForOption?: (option: T) => string | undefined
    isOptionDisabled?: (option: T) => boolean
    /** It leads on to another dialog, shown by a mark at its end. */
    doesOptionLeadOn?: (option: T) => boolean
  }

type Identified<T> =
  { key: keyof T & string; getKeyForOption?: never } | { key?: never; getKeyForOption: (option: T) => unknown }
type Titled<T> =
  | { displayKey: keyof T & string; translateOptions?: boolean; getTitleForOption?: never }
  | { displayKey?: never; translateOptions?: never; getTitleForOption: (option: T) => string }

export const titleOf = ({
  title,
  titleTranslateId,
}: Pick<Choices<unknown>, 'title' | 'titleTranslateId'>): string | undefined =>
  titleTranslateId ? text(titleTranslateId) : title

/** Answers with nothing when people thought better of it. */
export async function create<T>({ createOption }: Choices<T>): Promise<T | undefined> {
  try {
    return await createOption?.()
  } catch (reason) {
    if (reason instanceof Error) throw reason
    return undefined
  }
}

/** Reads options as their caller has described them. */
export function readerOf<T>({
  key,
  getKeyForOption,
  displayKey,
  getTitleForOption,
  translateOptions,
  getAlsoFoundBy,
  groupBy: group,
}: Choices<T>) {
  const fieldOf = (option: T, name: keyof T | undefined) => option[name as keyof T]
  const keyOf = getKeyForOption ?? ((option: T) => fieldOf(option, key))
  const titleOf = (option: T): string => {
    if (getTitleForOption) return getTitleForOption(option)
    const title = String(fieldOf(option, displayKey))
    return translateOptions ? text(title as TextKey) : title
  }
  return {
    keyOf,
    titleOf,
    isSame: (one: T | null, other: T | null) => (one && keyOf(one)) === (other && keyOf(other)),
    /** The closest first, so that Enter means “Done” and not the “Not done” above it. */
    find(options: readonly T[], query: string): readonly T[] {
      const namesOf = (option: T) => [titleOf(option), getAlsoFoundBy?.(option)]
      const found = options.filter(option => anyStringMatches(namesOf(option), query))
      return closestFirst(found, query, namesOf)
    },
    /** An object lists its whole numbers first, which is the very order that is wanted. */
    groupsOf: (options: readonly T[]): [group: string, T[]][] =>
      Object.entries(
        groupBy(options, option =>
          String((typeof group === 'function' ? group(option) : group && fieldOf(option, group)) ?? null),
        ),
      ),
  }
}
