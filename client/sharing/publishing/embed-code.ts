/** One line for the page of another site. Those who can't see frames get a link. */
export const makeEmbedCode = (link: string): string =>
  `<iframe src="${link}" style="width: 100%; min-height: 500px;background: transparent; border: 1px solid #ccc;" allowfullscreen>` +
  `<a href="${link}" target="_blank">Your browser doesn't support iframes. Click here to open the content in a new tab.</a></iframe>`
