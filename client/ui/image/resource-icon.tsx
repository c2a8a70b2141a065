import './resource-icon.css'
import { component } from '#client/core'
import { iconOf } from '../icons/class-names.mjs'
import { Icon } from '../icons/icon'
import { classes } from '../styles/classes'
import { type IconOwner, iconClassNamesByKind, type OwnerKind } from './default-icons'
import { storedImage } from './stored-image'

interface ResourceIconProps {
  resource: IconOwner | null | undefined
  /** Without an icon of its own it shows that of its kind; without this, its initials. */
  resourceType?: OwnerKind
  /** A tile of 24 px without it; 20, 28 and 48. `bare` is the icon alone in its colour, for navigation and menus. */
  size?: 'bare' | 's' | 'l' | 'xl'
  hideIfUnset?: boolean
}

/** One colour alone takes the shades of the palette, which suit every theme. Whoever chose both gets just those. */
function coloursOf({ iconColor, iconBackgroundColor }: IconOwner, kind: OwnerKind | undefined) {
  const isOrganization = kind === 'organization'
  const color = iconColor || (isOrganization ? '#ffffff' : null)
  const background = iconBackgroundColor || (isOrganization ? '#a129ff' : null)
  return {
    shade: background ?? color ?? undefined,
    exact: color && background && color !== background ? { color, background } : undefined,
  }
}

const shortNameOf = (name = ''): string => [...name.trim()].slice(0, 2).join('')

/** Stands for a list, workspace or organization beside its name: its picture, else its icon, else its initials. */
export const ResourceIcon = component<ResourceIconProps>(
  'tavrikResourceIcon',
  ({ resource$, resourceType$, size$, hideIfUnset$ }, scope) => {
    const imageId$ = scope.ComputedObservableValue(() => resource$.getValue()?.imageId)
    const src$ = storedImage(scope, imageId$, size$.getValue() === 'xl' ? 75 : 28)
    return () => {
      const resource = resource$.getValue()
      const kind = resourceType$.getValue()
      const size = size$.getValue()
      if (!resource) return null
      const { iconClassNames, iconColor, iconBackgroundColor, imageId, name } = resource
      if (hideIfUnset$.getValue() && !(iconClassNames || iconColor || iconBackgroundColor || imageId)) return null
      const icon = iconOf(kind ? iconClassNamesByKind[kind](resource) : iconClassNames)
      const src = imageId ? src$.getValue() : undefined
      const { shade, exact } = coloursOf(resource, kind)
      if (size === 'bare' && icon && !src) return <Icon name={icon} color={shade} />
      return (
        <span
          class={classes('tavrik-resource-icon ui-tile', size && `ui-tile--${size}`)}
          data-color={shade ?? 'grey'}
          style={src ? undefined : exact}
          aria-hidden="true"
        >
          {src ? <img src={src} alt="" draggable={false} /> : icon ? <Icon name={icon} /> : shortNameOf(name)}
        </span>
      )
    }
  },
)
