/** Lists that others have thought of, to look around in and to begin with. */
export type { TemplatesService } from './templates-service'
