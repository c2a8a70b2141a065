/** In which order a view shows the fields of its list, and which of them. */
import { sortBy } from 'es-toolkit'
import type { ListElement } from '#contract/lists'
import { isHiddenAtFirst } from '#shared/views/hidden-fields'
import type { ElementConfig, ListView, ViewSettings } from '../open-view'

type View = Pick<ListView, 'type' | 'settings'>
const orderOf = ({ elementOrder }: ViewSettings) => (elementOrder ?? []) as readonly string[]

/** All of them: those that the view has ordered, then the others as they come. */
export function listUserConfigWithHidden(view: View, elements: readonly ListElement[]): readonly ListElement[] {
  const order = orderOf(view.settings)
  const ordered = order.flatMap(uuid => elements.find(element => element.uuid === uuid) ?? [])
  return order.length ? [...ordered, ...elements.filter(({ uuid }) => !order.includes(uuid))] : elements
}

/** Those that the view shows. Without a view: all, by age. */
export function listUserConfig(view: View | null | undefined, elements: readonly ListElement[]): ListElement[] {
  if (!view) return sortBy(elements, ['id'])
  const isShown = (element: ListElement) =>
    !((view.settings[element.uuid] as ElementConfig | undefined)?.isHidden ?? isHiddenAtFirst(view.type, element))
  const order = orderOf(view.settings)
  const shown = elements.filter(isShown)
  if (!order.length) return sortBy(shown, ['id'])
  const placeOf = ({ uuid, sortOrder = 0 }: ListElement) => {
    const place = order.indexOf(uuid)
    return place < 0 ? shown.length + sortOrder : place
  }
  return sortBy(shown, [placeOf])
}
