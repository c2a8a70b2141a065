import { fieldViewOf } from '#client/controls'
import { component, ObservableValue, peek, text } from '#client/core'
import type { ViewSettingsProps } from '#client/lists'
import { iconOf, ListRow, ListSection, type MenuItems, MenuToggle } from '#client/ui'
import type { ListElement } from '#contract/lists'
import {
  findGroupByElement,
  findPageTextElement,
  findSelectableElements,
  findTextElements,
  type WikiSettings,
} from './wiki-settings'

/** Which field groups the pages, which one holds their text, and which others stand above it. */
export const WikiViewSettings = component<ViewSettingsProps>('tavrikWikiViewSettings', ({ view$, list$ }, scope) => {
  const view = peek(view$)
  const settings = () => view.settings$.getValue() as WikiSettings
  const listElements$ = ObservableValue<readonly ListElement[]>([])
  const accessor = scope.service('TavrikStore').elements({ listId: peek(list$).id })
  scope.own(accessor.subscribe(({ elements }) => listElements$.setValue(elements)))
  void accessor.load().then(
    loaded => listElements$.setValue(loaded),
    () => {},
  )
  const itemsOf =
    (elements: readonly ListElement[], present: ListElement | undefined, key: keyof WikiSettings) => (): MenuItems =>
      elements.map(element => ({
        title: element.name,
        icon: iconOf(fieldViewOf(element).iconClassNames),
        isSelected: element.uuid === present?.uuid,
        onPress: () => view.extendSettings({ [key]: element.shortId }),
      }))
  const findShown = (elements: readonly ListElement[]) => {
    view.settings$.getValue()
    return view.getVisibleElements(elements)
  }
  const fieldItems = (elements: readonly ListElement[]) => (): MenuItems => {
    const shown = findShown(elements)
    return elements.map(element => ({
      title: element.name,
      icon: iconOf(fieldViewOf(element).iconClassNames),
      isSelected: shown.includes(element),
      staysOpen: true,
      onPress: () => view.setElementConfig(element, { isHidden: shown.includes(element) }),
    }))
  }
  return () => {
    const all = listElements$.getValue()
    const groupBy = findGroupByElement(all, settings())
    const pageText = findPageTextElement(all, settings())
    const others = all.filter(({ isPrimary, uuid }) => !isPrimary && uuid !== pageText?.uuid)
    return (
      <ListSection>
        <MenuToggle items={itemsOf(findSelectableElements(all), groupBy, 'groupByElementShortId')}>
          <ListRow tag="button" title={text('WIKI_VIEW.GROUP_BY')} right={groupBy?.name} opens="dropdown" />
        </MenuToggle>
        <MenuToggle items={itemsOf(findTextElements(all), pageText, 'textElementShortId')}>
          <ListRow tag="button" title={text('WIKI_VIEW.PAGE_TEXT')} right={pageText?.name} opens="dropdown" />
        </MenuToggle>
        <MenuToggle items={fieldItems(others)}>
          <ListRow tag="button" title={text('TABLE_VIEW.FIELDS')} right={findShown(others).length} opens="dropdown" />
        </MenuToggle>
      </ListSection>
    )
  }
})
