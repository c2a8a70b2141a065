import type { Cloning } from './cloning'

export const cloningAreas = Object.values(
  import.meta.glob<Cloning>('../../**/*.cloning.ts', { eager: true, import: 'default' }),
)
