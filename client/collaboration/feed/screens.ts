/** Comes with the first of them: the names of what each one needs would grow in the page's first script. */
export const screens = {
  UserFeed: () => import('./user-feed').then(file => file.UserFeed),
  EntryFeed: () => import('./entry-feed').then(file => file.EntryFeed),
}
