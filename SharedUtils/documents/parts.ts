/** The parts in which the library holds a text: letters that were typed in a row, markers, and where marks begin and end. */
import * as Y from 'yjs'

export const nameOf = ({ client, clock }: Y.ID): string => `${client} ${clock}`
export const after = ({ client, clock }: Y.ID, count = 1): Y.ID => Y.createID(client, clock + count)
export const isAt = ({ id, length }: Y.Item | Y.GC, { client, clock }: Y.ID): boolean =>
  id.client === client && id.clock <= clock && clock < id.clock + length

/** People see it. */
export const isShown = ({ deleted, countable }: Y.Item): boolean => !deleted && countable
export function findBeside(item: Y.Item, side: 'left' | 'right'): Y.Item | null {
  let beside = item[side]
  while (beside && !isShown(beside)) beside = beside[side]
  return beside
}

/** What was written in this change. */
export function findNew({ doc: { store }, beforeState }: Y.Transaction): Y.Item[] {
  return [...store.clients].flatMap(([client, parts]) => {
    const since = beforeState.get(client) ?? 0
    if (since >= Y.getState(store, client)) return []
    return parts.slice(Y.findIndexSS(parts, since)).filter(part => part instanceof Y.Item)
  })
}

/** `left`: nothing for the start of the text. */
export function insertBehind(
  change: Y.Transaction,
  text: Y.XmlText,
  left: Y.Item | null,
  content: string | Y.XmlElement,
  client = change.doc.clientID,
): Y.Item {
  const right = left ? left.right : text._start
  const id = Y.createID(client, Y.getState(change.doc.store, client))
  const made = typeof content === 'string' ? new Y.ContentString(content) : new Y.ContentType(content)
  const item = new Y.Item(id, left, left?.lastId ?? null, right, right?.id ?? null, text, null, made)
  item.integrate(change, 0)
  if (text._searchMarker) text._searchMarker.length = 0
  return item
}
