/** What a view that shows cards can have set: how many fields they show, and where their picture stands. */
import { component, type Observable, peek, text } from '#client/core'
import type { ViewSettings, ViewSettingsProps } from '#client/lists'
import { ListRow, ListSection, type MenuItems, MenuToggle } from '#client/ui'

const positions = ['none', 'left', 'right', 'top'] as const
type Position = (typeof positions)[number]
/** More than these are all of them. */
const counts = [1, 2, 3, 4, 5, 6, 8, 10]

export interface CardLook {
  maxListElements: number | 'MAX'
  imagePosition: Position
}

/** As the view has it, or as it is at first. */
export function cardLookOf(settings: ViewSettings, usual: CardLook): CardLook {
  const { maxNumberOfElementsInBadge: count, badgeImagePosition: position } = settings
  return {
    maxListElements: count === 'MAX' || typeof count === 'number' ? count : usual.maxListElements,
    imagePosition: positions.find(each => each === position) ?? usual.imagePosition,
  }
}

interface CardSettingsProps extends Pick<ViewSettingsProps, 'view'>, Partial<Pick<ViewSettingsProps, 'list'>> {
  usual: CardLook
  /** The cards are lines, which have nothing above them: a picture that is to stand there comes at the end. */
  isInLine?: boolean
}

export const CardSettings = component<CardSettingsProps>('tavrikCardSettings', props => {
  const view = peek(props.view$)
  const settings$ = view.settings$ as Observable<ViewSettings>
  const look = () => cardLookOf(settings$.getValue(), props.usual$.getValue())
  const offered = () => positions.filter(position => position !== 'top' || !props.isInLine$.getValue())
  const shownPosition = () => offered().find(position => position === look().imagePosition) ?? 'right'
  const nameOfCount = (count: number | 'MAX') => (count === 'MAX' ? text('CARD_SETTINGS.ALL') : String(count))
  const countItems = (): MenuItems =>
    [...counts, 'MAX' as const].map(count => ({
      title: nameOfCount(count),
      isSelected: look().maxListElements === count,
      onPress: () => view.extendSettings({ maxNumberOfElementsInBadge: count }),
    }))
  const positionItems = (): MenuItems =>
    offered().map(position => ({
      title: text(`CARD_SETTINGS.PICTURE.${position}`),
      isSelected: shownPosition() === position,
      onPress: () => view.extendSettings({ badgeImagePosition: position }),
    }))
  return () => (
    <ListSection>
      <MenuToggle items={countItems} heading={text('CARD_SETTINGS.FIELDS')}>
        <ListRow
          tag="button"
          opens="dropdown"
          title={text('CARD_SETTINGS.FIELDS')}
          right={nameOfCount(look().maxListElements)}
        />
      </MenuToggle>
      <MenuToggle items={positionItems} heading={text('CARD_SETTINGS.PICTURE')}>
        <ListRow
          tag="button"
          opens="dropdown"
          title={text('CARD_SETTINGS.PICTURE')}
          right={text(`CARD_SETTINGS.PICTURE.${shownPosition()}`)}
        />
      </MenuToggle>
    </ListSection>
  )
})
