import { Chip } from '#client/ui'
import type { Category } from '#contract/lists'

export const drawCategory = ({ uuid, name, colorHex }: Category) => (
  <Chip key={uuid} color={colorHex}>
    {name}
  </Chip>
)
