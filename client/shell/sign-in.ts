/** Whoever is signed in, as the server's cookie says. An address with `#token=` signs in first. */
export function readToken(): string | undefined {
  const given = /^#token=([\w.-]+)$/.exec(location.hash)?.[1]
  if (given) {
    // biome-ignore lint/suspicious/noDocumentCookie: nothing else writes it before the first request
    document.cookie = `access_token=${given}; Path=/; SameSite=Lax`
    history.replaceState(null, '', location.pathname)
  }
  return /(?:^|; )access_token=([^;]+)/.exec(document.cookie)?.[1]
}
