/** Which tree a mind map shows, where a list has several, and what its cards show. */
import { component, type Observable, ObservableValue, peek, text } from '#client/core'
import type { ViewSettings, ViewSettingsProps } from '#client/lists'
import { ListRow, ListSection, type MenuItems, MenuToggle } from '#client/ui'
import { CardSettings } from '#client/viewModi/framework'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { mapLook } from './mindmap-controller'

export const MindmapSettings = component<ViewSettingsProps>('tavrikMindmapSettings', (props, scope) => {
  const view = peek(props.view$)
  const settings$ = view.settings$ as Observable<ViewSettings & { subentriesElementShortId?: string }>
  const elements = scope.service('TavrikStore').elements({ listId: peek(props.list$).id as number })
  const trees$ = ObservableValue<readonly ListElement[]>([])
  const take = (all: readonly ListElement[]) =>
    trees$.setValue(all.filter(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id))
  scope.own(elements.subscribe(({ elements: all }) => take(all)))
  void elements.load().then(take, () => {})
  const present = () => {
    const { subentriesElementShortId } = settings$.getValue()
    return trees$.getValue().find(({ shortId }) => shortId === subentriesElementShortId) ?? trees$.getValue()[0]
  }
  const items = (): MenuItems =>
    trees$.getValue().map(element => ({
      title: element.name,
      isSelected: element === present(),
      onPress: () => view.extendSettings({ subentriesElementShortId: element.shortId }),
    }))
  return () => (
    <>
      {trees$.getValue().length > 1 && (
        <ListSection>
          <MenuToggle items={items} heading={text('MINDMAP.TREE')}>
            <ListRow tag="button" opens="dropdown" title={text('MINDMAP.TREE')} right={present()?.name} />
          </MenuToggle>
        </ListSection>
      )}
      <CardSettings view={view} list={peek(props.list$)} usual={mapLook} />
    </>
  )
})
