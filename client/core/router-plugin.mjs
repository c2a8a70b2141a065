/**
 * The router can write down each of its steps. Nobody reads that in a built page, which has to open soon.
 * @returns {import('vite').Plugin}
 */
export const quietRouter = () => ({
  name: 'quiet-router',
  apply: 'build',
  load: {
    filter: { id: /@uirouter\/core\/lib-esm\/common\/trace\.js$/ },
    handler: () =>
      'export const Category = {}; export class Trace {}; export const trace = new Proxy({}, { get: () => () => {} })',
  },
})
