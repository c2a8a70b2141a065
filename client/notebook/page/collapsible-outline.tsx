/**
 * `tavrikCollapsibleOutline`: one block with what lies below it, under its path. A press on the path shows more of it in
 * the same place.
 */
import { component, type Observable, ObservableValue, peek, text } from '#client/core'
import { DynamicComponent } from '#client/shell'
import { Button } from '#client/ui'
import { OutlineBreadcrumb } from './breadcrumb'

interface CollapsibleOutlineProps {
  initialRootEntryUuid: string
  startCollapsed?: boolean
  /** Marked in the texts. */
  highlightMultiple$?: Observable<readonly string[]>
  /** Of an entry that the block names without referring to it. Then a button makes a reference of its name. */
  suggestedReference?: string
}

export const CollapsibleOutline = component<CollapsibleOutlineProps>('tavrikCollapsibleOutline', (props, scope) => {
  const initialUuid = peek(props.initialRootEntryUuid$)
  const entries = scope.service('QuillbrookEntriesService')
  const rootEntryUuid$ = ObservableValue(initialUuid)
  const collapsedEntryUuids$ = ObservableValue<ReadonlySet<string>>(new Set())
  scope.own(
    props.startCollapsed$.stream(isCollapsed =>
      collapsedEntryUuids$.setValue(new Set(isCollapsed ? [initialUuid] : [])),
    ),
  )
  const byUuid$ = entries.connectedListEntriesByUuid$
  const suggested$ = scope.DistinctObservableValue(() =>
    byUuid$.getValue().get(props.suggestedReference$.getValue() ?? ''),
  )
  const highlightMultiple$ = scope.DistinctObservableValue(() => {
    const suggested = suggested$.getValue()
    return [
      ...(props.highlightMultiple$?.getValue() ?? []),
      ...(suggested?.displayString ? [suggested.displayString] : []),
    ]
  })
  async function addSuggestedReference(): Promise<void> {
    const listEntry = peek(byUuid$).get(initialUuid)
    const listEntryToReference = peek(suggested$)
    if (!listEntry || !listEntryToReference) return
    await scope.service('OutlineService').replaceDisplayStringWithReference({ listEntry, listEntryToReference })
  }
  const canEdit = () =>
    scope.service('QuillbrookCurrentNotebookService').permissions$.getValue().notesList.updateListEntries
  return () => (
    <div class="tavrik-notebook-mention">
      <div class="tavrik-notebook-mention__head">
        <OutlineBreadcrumb
          rootEntryUuid$={rootEntryUuid$}
          openListEntry={({ uuid }) => rootEntryUuid$.setValue(uuid)}
        />
        {suggested$.getValue() && canEdit() && (
          <Button size="s" onPress={addSuggestedReference}>
            {text('NOTEBOOK.LINK')}
          </Button>
        )}
      </div>
      <DynamicComponent
        component="tavrik-outline"
        attributes={{ rootEntryUuid$, collapsedEntryUuids$, highlightMultiple$, isPart: true }}
      />
    </div>
  )
})
