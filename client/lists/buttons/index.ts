export { FileBadge } from './file-badge'
export { ListBadge } from './list-badge'
export { PlaceCard } from './place-card'
export { ListCalendarSyncTextbutton, ListPublicTextButton, ListSubscriptionTextbutton } from './text-buttons'
