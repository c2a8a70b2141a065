import './link-row.css'
import { component, directive, text } from '#client/core'
import { Button } from '#client/ui'
import { type RowProps, readValue } from '../field-view'
import { LineField } from '../rows/line-field'
import { PropertyValue } from '../rows/property'
import { makeRowState } from '../rows/row-state'
import { linkLine, linkToStored, withoutScheme } from './link-value'

/** A link that is there opens at a press; the pencil beside it changes it. */
export const LinkElementControlRows = component<RowProps>('tavrikLinkElementControlRows', (props, scope) => {
  const { cell$, readOnly$, emptyText } = makeRowState(props, scope)
  let row: HTMLElement | undefined
  const attach = directive((element: HTMLElement) => {
    row = element
    return undefined
  })
  const edit = () => row?.querySelector('input')?.focus()
  return () => {
    const { entry, element } = cell$.getValue()
    const link = (readValue(entry, element, 'link') ?? '').trim()
    const isReadOnly = readOnly$.getValue()
    return (
      <PropertyValue isFixed={isReadOnly} ref={attach} data-has-link={Boolean(link)}>
        {link && (
          <a class="ui-link ui-truncate" dir="auto" {...linkToStored(link)}>
            {withoutScheme(link)}
          </a>
        )}
        {/* There from the start, behind the link, so that the first key has a field to go to. */}
        {!(link && isReadOnly) && (
          <LineField
            cell$={cell$}
            line={linkLine}
            shown={() => link}
            placeholder={emptyText('CONTROLS.LINK.ENTER_A_LINK')}
            isReadOnly$={readOnly$}
          />
        )}
        {link && !isReadOnly && (
          <Button kind="quiet" size="s" icon="pencil" label={text('CONTROLS.LINK.EDIT')} onPress={edit} />
        )}
      </PropertyValue>
    )
  }
})
