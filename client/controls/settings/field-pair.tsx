import './settings.css'
import type { ComponentChildren } from 'preact'

/** Short fields side by side, where there is room. */
export const FieldPair = ({ children }: { children: ComponentChildren }) => (
  <div class="tavrik-field-pair">{children}</div>
)
