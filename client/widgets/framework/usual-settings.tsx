import { ListSection } from '#client/ui'
import { WidgetSourceFilterSettings, WidgetVirtualFilterSettings } from './settings-rows'
import type { WidgetSettingsProps } from './widgets'

/** Of a widget that has nothing else to set. */
export const UsualWidgetSettings = (props: WidgetSettingsProps) => (
  <>
    <WidgetSourceFilterSettings {...props} />
    <ListSection>
      <WidgetVirtualFilterSettings {...props} />
    </ListSection>
  </>
)
