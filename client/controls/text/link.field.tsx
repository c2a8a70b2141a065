/*
 * Ties together the views of a link field: the cell is drawn here, line editing comes from
 * `linkLine`, and row and form input are imported only when their loader is called.
 */
import { defineFieldView } from '../field-view'
import { linkLine, linkOf, linkToStored, withoutScheme } from './link-value'
import { markFound } from './marked-text'

export default defineFieldView('Link', {
  iconClassNames: 'ti ti-link',
  Cell(props) {
    // Without a link this is an empty string, and the cell draws no anchor.
    const link = linkOf(props)
    return (
      link && (
        <a class="ui-link ui-truncate" dir="auto" tabIndex={-1} {...linkToStored(link)}>
          {markFound(withoutScheme(link), props)}
        </a>
      )
    )
  },
  line: linkLine,
  Row: () => import('./link-row').then(file => file.LinkElementControlRows),
  Input: () => import('./link-input').then(file => file.LinkFieldInput),
})
