/** Pages and blocks that were opened beside the open page. */
import { component, type Observable, ObservableValue, peek, text } from '#client/core'
import { DynamicComponent } from '#client/shell'
import { Button, ScrollPane } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { OutlineBreadcrumb } from './breadcrumb'

interface DockedProps {
  onOpen: (entry: ListEntry) => void
}

export const DockedEntries = component<DockedProps>('tavrikNotebookDockedEntries', ({ onOpen }, scope) => {
  const { entryUuids$ } = scope.service('QuillbrookDockedSidebarService')
  return () => (
    <aside class="tavrik-notebook-docked" aria-label={text('NOTEBOOK.BESIDE')}>
      <ScrollPane axis="y" class="ui-scroll">
        {entryUuids$.getValue().map(uuid => (
          <DockedEntry key={uuid} uuid={uuid} onOpen={onOpen} />
        ))}
      </ScrollPane>
    </aside>
  )
})

const DockedEntry = component<DockedProps & { uuid: string }>(
  'tavrikNotebookDockedEntry',
  ({ uuid$, onOpen }, scope) => {
    const uuid = peek(uuid$)
    const sidebar = scope.service('QuillbrookDockedSidebarService')
    const { connectedListEntriesByUuid$ } = scope.service('QuillbrookEntriesService')
    const rootEntryUuid$: Observable<string> = ObservableValue(uuid)
    const open = () => {
      const entry = peek(connectedListEntriesByUuid$).get(uuid)
      sidebar.removeEntryFromSidebar(uuid)
      if (entry) onOpen(entry)
    }
    return () => (
      <section class="tavrik-notebook-docked__entry">
        <header>
          <OutlineBreadcrumb rootEntryUuid$={rootEntryUuid$} openListEntry={onOpen} />
          <span class="ui-push" />
          <Button kind="quiet" size="s" icon="arrows-diagonal" label={text('NOTEBOOK.OPEN_PAGE')} onPress={open} />
          <Button
            kind="quiet"
            size="s"
            icon="x"
            label={text('UI.DIALOG.CLOSE')}
            onPress={() => sidebar.removeEntryFromSidebar(uuid)}
          />
        </header>
        <DynamicComponent component="tavrik-outline" attributes={{ rootEntryUuid$, isPart: true }} />
      </section>
    )
  },
)
