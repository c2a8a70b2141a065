import './subentries.css'
import { component, text } from '#client/core'
import { Icon } from '#client/ui'
import type { SubentriesLogic } from './subentries-logic'

interface SubentriesToggleProps {
  subentriesLogic: SubentriesLogic
  uuid: string
}

/** In pixels, as large as the icon. */
const size = 16
const radius = size / 2 - 1
const circumference = 2 * Math.PI * radius

/** Folds the branch of an entry. While a dragged entry is held over it, a ring closes until it opens by itself. */
export const SubentriesToggle = component<SubentriesToggleProps>(
  'tavrikSubentriesToggle',
  ({ subentriesLogic$, uuid$ }) => {
    const press = (event: Event) => {
      event.stopPropagation()
      subentriesLogic$.getValue().toggleEntryCollapsed(uuid$.getValue())
    }
    return () => {
      const logic = subentriesLogic$.getValue()
      const uuid = uuid$.getValue()
      const isCollapsed = logic.isEntryCollapsed(uuid)
      const isToggling = logic.isAutoToggleActiveForEntry(uuid)
      const progress = isToggling ? logic.getAutoToggleProgress() : 0
      const turn = logic.getDirectionOfWriting() === 'rtl' ? 90 : -90
      const transforms = [isCollapsed && `rotate(${turn}deg)`, isToggling && 'scale(0.5)'].filter(Boolean)
      return (
        <button
          type="button"
          class="tavrik-subentries-toggle"
          tabIndex={-1}
          aria-expanded={!isCollapsed}
          aria-label={text(isCollapsed ? 'SUBENTRIES.OPEN' : 'SUBENTRIES.FOLD')}
          onClick={press}
        >
          <span class="tavrik-subentries-toggle__icon" style={{ transform: transforms.join(' ') || undefined }}>
            <Icon name="chevron-down" />
          </span>
          {isToggling && (
            <svg
              class="tavrik-subentries-toggle__ring"
              width={size}
              height={size}
              style={{ opacity: progress }}
              aria-hidden="true"
            >
              <circle
                cx={size / 2}
                cy={size / 2}
                r={radius}
                stroke-dasharray={`${circumference} ${circumference}`}
                stroke-dashoffset={circumference * (1 - progress)}
              />
            </svg>
          )}
        </button>
      )
    }
  },
)
