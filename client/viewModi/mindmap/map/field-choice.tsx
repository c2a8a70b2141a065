/** Which of several fields of one type a map shows. */
import { component, ObservableValue, peek, text } from '#client/core'
import type { ViewSettingsProps } from '#client/lists'
import { ListRow, ListSection, type MenuItems, MenuToggle } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'

interface FieldChoiceProps extends ViewSettingsProps {
  type: 'Subentries' | 'Hierarchy'
  /** Under this name the view keeps the field's value of that name. */
  setting: string
  by: 'id' | 'shortId'
}

export const FieldChoice = component<FieldChoiceProps>('tavrikMindmapFieldChoice', (props, scope) => {
  const view = peek(props.view$)
  const type = peek(props.type$)
  const setting = peek(props.setting$)
  const by = peek(props.by$)
  const elements = scope.service('TavrikStore').elements({ listId: peek(props.list$).id })
  const fields$ = ObservableValue<readonly ListElement[]>([])
  const take = (all: readonly ListElement[]) =>
    fields$.setValue(all.filter(({ elementcategory }) => elementcategory === elementcategoriesByName[type].id))
  scope.own(elements.subscribe(({ elements: all }) => take(all)))
  void elements.load().then(take, () => {})
  const present = () => {
    const chosen = view.settings$.getValue()[setting]
    return fields$.getValue().find(element => element[by] === chosen) ?? fields$.getValue()[0]
  }
  const items = (): MenuItems =>
    fields$.getValue().map(element => ({
      title: element.name,
      isSelected: element === present(),
      onPress: () => view.extendSettings({ [setting]: element[by] }),
    }))
  return () =>
    fields$.getValue().length > 1 && (
      <ListSection>
        <MenuToggle items={items} heading={text('MINDMAP.TREE')}>
          <ListRow tag="button" opens="dropdown" title={text('MINDMAP.TREE')} right={present()?.name} />
        </MenuToggle>
      </ListSection>
    )
})
