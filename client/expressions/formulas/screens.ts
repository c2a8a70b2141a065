/** Comes with the first of them: the names of what each one needs would grow in the page's first script. */
export const screens = {
  FormulaElementSettings: () => import('./formula-settings').then(file => file.FormulaElementSettings),
}
