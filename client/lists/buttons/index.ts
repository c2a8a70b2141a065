export { FileBadge } from './file-badge'
export { ListBadge } from './list-badge'
export { PlaceCard } from './place-card'
export { ListPublicTextButton, ListSubscriptionTextbutton } from './text-buttons'
