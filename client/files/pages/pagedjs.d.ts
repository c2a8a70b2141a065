declare module 'pagedjs' {
  export class Previewer {
    /** Without a content it takes the page's own. */
    preview(): Promise<unknown>
  }
}
