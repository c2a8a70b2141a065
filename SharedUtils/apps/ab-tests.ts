/** Changes that only some people see, to learn which version serves them better. None is running. */
export interface AbTest {
  readonly key: string
  readonly groups: Readonly<Record<string, { readonly key: string }>>
}
export const abTests: Readonly<Record<string, AbTest>> = {}
