/** What refers to the open page, and where it is named without a reference. */
import { component, type Observable, ObservableValue, peek, text } from '#client/core'
import { Button, Count } from '#client/ui'
import { linkMention } from '../services/outline-service'
import { CollapsibleOutline } from './collapsible-outline'
import { followMentions } from './find-mentions'

/** Each is an outline of its own. */
const shownAtFirst = 15

export const MentionsPanel = component<{ rootEntryUuid$: Observable<string> }>(
  'tavrikNotebookMentions',
  ({ rootEntryUuid$ }, scope) => {
    const store = scope.service('TavrikStore')
    const entries = scope.service('QuillbrookEntriesService')
    const { permissions$ } = scope.service('QuillbrookCurrentNotebookService')
    const { references$, unlinked$ } = followMentions(scope, rootEntryUuid$)
    const most$ = ObservableValue(shownAtFirst)

    async function connectAllUnlinkedReferences(): Promise<void> {
      const byUuid = peek(entries.connectedListEntriesByUuid$)
      const listEntryToReference = byUuid.get(peek(rootEntryUuid$))
      if (!listEntryToReference) return
      const named = peek(unlinked$).flatMap(uuid => byUuid.get(uuid) ?? [])
      const needed = { TavrikStore: store, QuillbrookEntriesService: entries }
      await store.dispatchTogether(
        named.map(listEntry => linkMention(needed, { listEntry, listEntryToReference })),
        { isDivisible: true },
      )
    }

    const drawMore = (count: number) =>
      count > most$.getValue() && (
        <Button kind="quiet" size="s" onPress={() => most$.setValue(peek(most$) + shownAtFirst)}>
          {text('NOTEBOOK.MORE_MENTIONS', { count: count - most$.getValue() })}
        </Button>
      )
    return () => {
      const references = references$.getValue()
      const unlinked = unlinked$.getValue()
      const most = most$.getValue()
      const canLink = permissions$.getValue().notesList.updateListEntries
      return (
        <>
          <section class="tavrik-notebook-mentions">
            <h2>
              {text('NOTEBOOK.REFERENCES')} <Count value={references.length} />
            </h2>
            {references.length === 0 && <p class="ui-muted">{text('NOTEBOOK.NO_REFERENCES')}</p>}
            {references.slice(0, most).map(uuid => (
              <CollapsibleOutline key={uuid} initialRootEntryUuid={uuid} />
            ))}
            {drawMore(references.length)}
          </section>
          {unlinked.length > 0 && (
            <section class="tavrik-notebook-mentions">
              <h2>
                {text('NOTEBOOK.UNLINKED')} <Count value={unlinked.length} />
                {canLink && unlinked.length > 1 && (
                  <Button kind="quiet" size="s" class="ui-push" onPress={connectAllUnlinkedReferences}>
                    {text('NOTEBOOK.LINK_ALL')}
                  </Button>
                )}
              </h2>
              {unlinked.slice(0, most).map(uuid => (
                <CollapsibleOutline
                  key={uuid}
                  initialRootEntryUuid={uuid}
                  suggestedReference={rootEntryUuid$.getValue()}
                  startCollapsed
                />
              ))}
              {drawMore(unlinked.length)}
            </section>
          )}
        </>
      )
    }
  },
)
