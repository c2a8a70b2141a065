import type { ViewSettingsProps } from '#client/lists'
import { CardSettings } from '#client/viewModi/framework'
import { FieldChoice } from '../map/field-choice'

export const FormerMindmapSettings = (props: ViewSettingsProps) => (
  <>
    <FieldChoice {...props} type="Hierarchy" setting="selectedHierarchyListElementId" by="id" />
    <CardSettings {...props} usual={{ maxListElements: 1, imagePosition: 'right' }} />
  </>
)
