import type { ComponentChildren } from 'preact'
import { component, ObservableValue, peek, text } from '#client/core'
import { Button, CheckboxRow, type IconName, ListSection } from '#client/ui'

export interface ListGroup {
  id: string
  name: string
  lists: readonly { id: string; name: string; icon?: IconName; subTitle?: ComponentChildren }[]
}

interface ChooseListsProps {
  groups: readonly ListGroup[]
  /** The ids of the lists that were chosen, in the order in which they were. */
  chosen$: ObservableValue<ReadonlySet<string>>
}

const idsOf = ({ lists }: ListGroup) => lists.map(({ id }) => id)

/** What there is to import, in the groups that it has elsewhere. A group can be chosen as a whole, and so can all. */
export const ChooseLists = component<ChooseListsProps>('tavrikChooseLists', ({ groups$, chosen$ }) => {
  function choose(ids: readonly string[], isChosen: boolean): void {
    const rest = [...peek(chosen$)].filter(id => isChosen || !ids.includes(id))
    chosen$.setValue(new Set(isChosen ? [...rest, ...ids] : rest))
  }
  const toggleAll = (ids: readonly string[]) => {
    const isWhole = ids.every(id => chosen$.getValue().has(id))
    return (
      <Button kind="quiet" size="s" onPress={() => choose(ids, !isWhole)}>
        {text(isWhole ? 'IMPORT.CHOOSE_NONE' : 'IMPORT.CHOOSE_ALL')}
      </Button>
    )
  }
  return () => {
    const groups = groups$.getValue()
    return (
      <div class="tavrik-import__lists">
        {groups.length > 1 && (
          <div class="tavrik-import__all">
            <span class="ui-meta">{text('IMPORT.CHOSEN', { count: chosen$.getValue().size })}</span>
            {toggleAll(groups.flatMap(idsOf))}
          </div>
        )}
        {groups.map(group => (
          <ListSection key={group.id} header={group.name} action={group.lists.length > 1 && toggleAll(idsOf(group))}>
            {group.lists.map(({ id, name, icon = 'list', subTitle }) => (
              <CheckboxRow
                key={id}
                icon={icon}
                title={name}
                subTitle={subTitle}
                value={chosen$.getValue().has(id)}
                onChange={isChosen => choose([id], isChosen)}
              />
            ))}
          </ListSection>
        ))}
      </div>
    )
  }
})

export const noneChosen = (): ObservableValue<ReadonlySet<string>> => ObservableValue<ReadonlySet<string>>(new Set())
