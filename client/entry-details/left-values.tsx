/** Over a moved entry whose original still holds values that whoever moved it could not see. */
import { component, ifRefused, joinNames, peek, text } from '#client/core'
import { Button, Notice } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ElementMapSuggestions } from '#contract/list-exchange'
import type { ListElement } from '#contract/lists'
import { translateValues } from '#shared/entries/copy'
import type { DetailsState } from './details-state'

/** The original of a moved entry, and the fields between which its values go. */
interface Origin {
  original: ListEntry
  suggestions: ElementMapSuggestions
}

export const LeftValues = component<{ state: DetailsState }>('tavrikLeftValues', ({ state$ }, scope) => {
  const { listEntry$, canUpdate$ } = state$.getValue()
  const { listsById$ } = scope.service('WorkspacesAndListsLiveCache')
  const { getNonEmptyElements } = scope.service('CollectionService')
  const { getListElementMapSuggestions } = scope.service('ListModelService')
  const store = scope.service('TavrikStore')

  const originUuid$ = scope.ComputedObservableValue([listEntry$], ({ originData }) => readOrigin(originData).uuid)
  async function findOrigin(): Promise<Origin | undefined> {
    const { uuid: movedUuid, listId: targetListAllId, originData } = peek(listEntry$)
    const { listId, uuid } = readOrigin(originData)
    // Whoever doesn't know that list sees nothing of what is left there.
    if (!uuid || !listId || listId === targetListAllId || !peek(listsById$)[listId]) return undefined
    const original = await store.entry({ listId, uuid }).load()
    if (original.movedTo?.uuid !== movedUuid || !original.movedTo.leftFields) return undefined
    return { original, suggestions: await getListElementMapSuggestions({ sourceListAllId: listId, targetListAllId }) }
  }
  const origin$ = scope.AsyncComputedObservableValue(
    [originUuid$],
    () => findOrigin().catch(ifRefused(undefined)),
    undefined as Origin | undefined,
  )

  /** As long as nobody has filled the fields here. */
  function findLeft({ original, suggestions }: Origin): (readonly [from: ListElement, to: ListElement])[] {
    const { suggestionsMap, sourceListElements, targetListElements } = suggestions
    const left = sourceListElements.filter(({ uuid }) => original.movedTo?.leftFields?.includes(uuid))
    return getNonEmptyElements(left, original).flatMap(from => {
      const to = targetListElements.find(({ uuid }) => uuid === suggestionsMap[from.uuid])
      return to && !getNonEmptyElements([to], listEntry$.getValue()).length ? [[from, to] as const] : []
    })
  }

  return () => {
    const origin = origin$.getValue()
    const left = origin ? findLeft(origin) : []
    if (!origin || !left.length) return null
    const takeOver = async () => {
      const values = Object.assign({}, ...left.map(pair => translateValues(pair)(origin.original)))
      const { listId, uuid } = peek(listEntry$)
      await store.dispatch(store.entry({ listId, uuid }).update(values))
    }
    const button = canUpdate$.getValue() && (
      <Button size="s" onPress={takeOver}>
        {text('ARCHIVED_ENTRY.TAKE_OVER')}
      </Button>
    )
    return (
      <Notice icon="lock" action={button}>
        {text('ARCHIVED_ENTRY.LEFT', {
          fields: joinNames(left.map(([{ name }]) => name)),
          list: listsById$.getValue()[origin.original.listId]?.name ?? '',
        })}
      </Notice>
    )
  }
})

const readOrigin = (originData: ListEntry['originData']) =>
  (originData ?? {}) as Partial<Pick<ListEntry, 'listId' | 'uuid'>>
