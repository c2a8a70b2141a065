/** What can be done to the selected entries. It floats over the end of the list, and lies at the lower edge of a phone. */
import './selection-bar.css'
import { component, directive, text } from '#client/core'
import { Button, keptFromToasts, MenuToggle } from '#client/ui'
import { countEntries } from '../entries/count-entries'
import type { EntryCommandName } from '../entries/entry-commands'
import { SelectedEntriesLogic } from '../entries/selected-entries-logic'
import type { EntryRights } from '../entry-rights'

/** These stand in the bar, the others under More. */
const frequent: ReadonlySet<EntryCommandName> = new Set(['changeValue', 'move', 'duplicate', 'archive'] as const)

const staysInSight = directive(keptFromToasts)

export const SelectionBar = component<{ rights: EntryRights }>('tavrikSelectionBar', ({ rights$ }, scope) => {
  const selected = SelectedEntriesLogic(scope, rights$.getValue())
  const end = () => {
    selected.setSelectionModeActive(false)
    selected.resetSelectedListEntries()
  }
  return () => {
    const count = selected.count$.getValue()
    // What is open beside the list says itself what can be done to it.
    const isInUse = (count > 0 && !selected.isOnlyOpened$.getValue()) || selected.selectionModeActive$.getValue()
    if (!isInUse) return null
    const commands = selected.offerCommands()
    const others = commands.filter(({ name }) => !frequent.has(name))
    return (
      <div class="tavrik-selection-place">
        <div ref={staysInSight} class="tavrik-selection-bar" role="toolbar" aria-label={text('SELECTION.LABEL')}>
          <span class="tavrik-selection-bar__count" role="status">
            {countEntries(selected.list$.getValue(), count)}
          </span>
          <Button kind="quiet" onPress={selected.reverseSelectedListEntries}>
            {text('SELECTION.INVERT')}
          </Button>
          {commands
            .filter(({ name }) => frequent.has(name))
            .map(({ name, title, icon, onPress }) => (
              <Button key={name} kind="quiet" class="tavrik-selection-bar__command" icon={icon} onPress={onPress}>
                {title}
              </Button>
            ))}
          {others.length > 0 && (
            <MenuToggle items={() => selected.offerCommands().filter(({ name }) => !frequent.has(name))}>
              <Button kind="quiet" class="tavrik-selection-bar__command" icon="dots" label={text('SELECTION.MORE')} />
            </MenuToggle>
          )}
          <Button kind="quiet" icon="x" label={text('LIST.CLEAR_SELECTION')} onPress={end} />
        </div>
      </div>
    )
  }
})
