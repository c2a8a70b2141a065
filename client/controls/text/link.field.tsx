import { isSafeAddress, linkTo, text } from '#client/core'
import { type CellProps, defineFieldView, readValue, valuesFor } from '../field-view'

const linkOf = ({ entry, element }: CellProps) => readValue(entry, element, 'link') ?? ''
/** People type addresses as they say them. */
const addressOf = (link: string) =>
  /^[a-z][\w+.-]*:|^\/\//i.test(link) ? link : link.includes('@') ? `mailto:${link}` : `https://${link}`
const withoutScheme = (link: string) => link.replace(/^(?:https?:\/\/(?:www\.)?|mailto:)/i, '').replace(/\/$/, '')

export default defineFieldView('Link', {
  iconClassNames: 'ti ti-link',
  Cell(props) {
    const link = linkOf(props)
    return (
      link && (
        <a
          class="ui-link ui-truncate"
          dir="auto"
          tabIndex={-1}
          {...linkTo(isSafeAddress(link) ? addressOf(link.trim()) : link)}
        >
          {withoutScheme(link)}
        </a>
      )
    )
  },
  text: linkOf,
  editor: {
    inputMode: 'url',
    placeholder: () => text('CONTROLS.LINK.ENTER_A_LINK'),
    write: (props, initialInput = '') => linkOf(props) + initialInput,
    read: (typed, props) => (typed === linkOf(props) ? null : valuesFor(props.element, { link: typed || null })),
  },
})
