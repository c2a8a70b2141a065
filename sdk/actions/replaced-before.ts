/**
 * A colleague had changed the same before a change arrived, whose author had not seen that: the later one stays. Taking it
 * back leads to what the colleague had entered, not to what stood there before both.
 */
import { compact, mapValues, omit } from 'es-toolkit'
import type { Data, Replaced, StoredChange } from '../interfaces'

type Undo = StoredChange['undos'][number]
type Values = Record<string, unknown>

/** What the undo calls a value, and what the entry does. A move names the fields of its columns apart. */
function makeNaming(data: Data, { action, identifiers, payload }: Undo): (name: string) => string {
  if (action !== 'REORDER_LIST_ENTRY') return name => name
  const elements = Object.values(data.get('LIST_ELEMENTS', { listId: identifiers.listId }) ?? {})
  const keyOf = (elementId?: number | null) => `${elements.find(({ id }) => id === elementId)?.uuid}_categories`
  const columns: Readonly<Record<string, string>> = {
    valuesX: keyOf(payload.elementIdX),
    valuesY: keyOf(payload.elementIdY),
  }
  return name => columns[name] ?? name
}

/** `changes`: what was sent as one, the oldest first. That which wrote a value first is the one that replaced it. */
export function leadBackToReplaced(
  data: Data,
  changes: readonly StoredChange[],
  replaced: readonly Replaced[],
): StoredChange[] {
  const left = new Map<string | number, Values>()
  for (const each of replaced) {
    if ('replacedName' in each) {
      const { replacedName: name, id, uuid } = each
      // Files bear theirs among what is changed of them.
      for (const key of compact([id, uuid])) left.set(key, { name, updateParams: { fileName: name } })
    } else left.set(each.uuid, { ...each.replacedValues, ...left.get(each.uuid) })
  }
  function leadBack(undo: Undo): Undo {
    const { uuid, id = '' } = undo.identifiers as { uuid?: string; id?: number }
    const key = uuid ?? id
    const held = left.get(key)
    if (!held) return undo
    const nameOf = makeNaming(data, undo)
    const former = undo.payload as Values
    left.set(key, omit(held, Object.keys(former).map(nameOf)))
    const payload = mapValues(former, (value, name) => (Object.hasOwn(held, nameOf(name)) ? held[nameOf(name)] : value))
    return { ...undo, payload } as unknown as Undo
  }
  return changes.map(change => ({ ...change, undos: change.undos.map(leadBack) }))
}
