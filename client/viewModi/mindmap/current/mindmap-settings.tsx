/** Which tree a mind map shows, where a list has several, and what its cards show. */
import type { ViewSettingsProps } from '#client/lists'
import { CardSettings } from '#client/viewModi/framework'
import { FieldChoice } from '../map/field-choice'
import { mapLook } from './mindmap-controller'

export const MindmapSettings = (props: ViewSettingsProps) => (
  <>
    <FieldChoice {...props} type="Subentries" setting="subentriesElementShortId" by="shortId" />
    <CardSettings {...props} usual={mapLook} />
  </>
)
