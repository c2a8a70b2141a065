import { joinNames } from '#client/core'
import './people.css'
import type { ComponentChildren } from 'preact'
import { initialsOf } from '#shared/text/names'
import { userDndSource } from '../drag/user-dnd-source'
import { Icon } from '../icons/icon'
import type { IconName } from '../icons/names'
import { classes } from '../styles/classes'
import { tip } from './tooltip'

export interface Face {
  name: string
  /** As the person writes them. Without them they are made of the name. */
  initials?: string
  /** The address of the picture. Without one the initials stand in. */
  src?: string
  color?: string
  /** Instead of a face, for groups and links. */
  icon?: IconName
  /** Of a user who can be dragged onto a value or a text, to assign or mention them there. */
  userId?: number
}

interface AvatarProps extends Face {
  /** 20 px in rows; 24 and 32 where people are the content. */
  size?: 'm' | 'l'
  /** The name stands beside it, so nobody needs to hear it twice. */
  isDecoration?: boolean
}

export function Avatar({ name, initials, src, color, icon, userId, size, isDecoration }: AvatarProps) {
  const letters = initials || initialsOf(name)
  const spoken = isDecoration ? { 'aria-hidden': true } : { role: 'img' as const, 'aria-label': name, ...tip(name) }
  return (
    <span
      class={classes('ui-avatar', size && `ui-avatar--${size}`)}
      data-color={color ?? colorOfPerson(name)}
      // Drawn by the style: as text they would be part of what the button around them is called.
      data-initials={icon && !src ? undefined : letters}
      style={letters.length > 2 ? { '--ui-letters': letters.length } : undefined}
      {...userDndSource(userId)}
      {...spoken}
    >
      {src && <img key={src} src={src} alt="" onError={giveWay} />}
      {icon && !src && <Icon name={icon} />}
    </span>
  )
}

/** A picture that does not come leaves what stands behind it, such as initials, until `retryPictures`. */
export const giveWay = (event: Event) => (event.currentTarget as HTMLElement).toggleAttribute('hidden', true)

/** For the moment in which the connection is back. */
export function retryPictures(): void {
  for (const picture of document.querySelectorAll<HTMLImageElement>('.ui-avatar > img[hidden], .ui-picture[hidden]')) {
    picture.hidden = false
    // The browser asks again when the address is set, also to what it was.
    picture.setAttribute('src', picture.src)
  }
}

/** A face with its name. `children` stand for the name, such as with a part of it marked. */
export const Person = ({ children, ...face }: Face & { children?: ComponentChildren }) => (
  <span class="ui-person">
    <Avatar {...face} isDecoration />
    <span class="ui-truncate" dir="auto">
      {children ?? face.name}
    </span>
  </span>
)

interface PeopleProps {
  people: readonly Face[]
  size?: 'm' | 'l'
  /** The rest becomes a number. */
  max?: number
}

/** Side by side, and no face is cut off. */
export function People({ people, size, max = 4 }: PeopleProps) {
  const shown = people.length > max ? people.slice(0, max - 1) : people
  const rest = people.slice(shown.length)
  return (
    <span class="ui-people">
      {shown.map((person, index) => (
        <Avatar key={index} {...person} size={size} />
      ))}
      {rest.length > 0 && (
        <span class="ui-count" {...tip(joinNames(rest.map(({ name }) => name)))}>
          +{rest.length}
        </span>
      )}
    </span>
  )
}

const colors = [
  'violet',
  'orange',
  'mint',
  'blue',
  'magenta',
  'lime',
  'purple',
  'ocean',
  'red',
  'teal',
  'yellow',
  'pink',
]

/** The same person has the same colour everywhere, also before anybody stored one. */
export function colorOfPerson(name: string): string | undefined {
  const sum = [...name].reduce((sum, letter) => (sum * 31 + (letter.codePointAt(0) ?? 0)) % 9973, 7)
  return colors[sum % colors.length]
}
