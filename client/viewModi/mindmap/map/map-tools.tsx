import { type Observable, text } from '#client/core'
import { Button, Count, type MenuItems, MenuToggle } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { followPanel } from './unconnected-entries'

interface MapToolsInput {
  panel: ReturnType<typeof followPanel>
  unconnected$: Observable<readonly ListEntry[]>
  menuItems: () => MenuItems
}

/** Over a corner of the map: the way to the entries beside it, and the menu. */
export const renderMapTools = ({ panel, unconnected$, menuItems }: MapToolsInput) => (
  <div class="tavrik-mindmap-view-v2__tools">
    {!panel.isOpen() && (
      <Button onPress={() => panel.set(true)} aria-expanded={false}>
        {text('MINDMAP_VIEW.UNCONNECTED_ENTRIES.UNCONNECTED')}
        <Count value={unconnected$.getValue().length} />
      </Button>
    )}
    <MenuToggle items={menuItems} heading={text('MINDMAP.MORE')}>
      <Button icon="dots" label={text('MINDMAP.MORE')} />
    </MenuToggle>
  </div>
)
