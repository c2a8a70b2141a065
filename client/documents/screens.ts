/** Comes with the first of them: the names of what each one needs would grow in the page's first script. */
export const screens = {
  DocumentScreen: () => import('./document-screen').then(file => file.DocumentScreen),
}
