import type { ListView } from '#contract/views'

/** With which a public link opens: the view that people are looking at, if strangers may see it. */
export const findFirstView = (open: { uuid: string } | null, publicViews: readonly ListView[]): ListView | undefined =>
  publicViews.find(({ uuid }) => uuid === open?.uuid) ?? publicViews[0]
