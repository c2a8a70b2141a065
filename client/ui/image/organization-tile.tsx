import type { Organization } from '#contract/organizations'
import { classes } from '../styles/classes'
import { ResourceIcon } from './resource-icon'

/** Its picture or icon, else its first letter: the same wherever people choose between organizations. */
export const OrganizationTile = ({ organization, size }: { organization: Organization; size?: 's' | 'l' }) =>
  organization.imageId || organization.iconClassNames ? (
    <ResourceIcon resource={organization} resourceType="organization" size={size} />
  ) : (
    <span
      class={classes('ui-tile', size && `ui-tile--${size}`)}
      data-color={organization.iconBackgroundColor || undefined}
      aria-hidden="true"
    >
      {[...organization.name][0]}
    </span>
  )
