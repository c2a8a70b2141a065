/**
 * Asks the API of another service from this page. Not over `HttpService`: that one would send along who is signed in
 * here.
 */
export async function askOutside<T>(url: string, token?: string): Promise<T> {
  const response = await fetch(url, {
    headers: token === undefined ? {} : { Authorization: `Bearer ${token}` },
    credentials: 'omit',
    referrerPolicy: 'no-referrer',
  })
  if (!response.ok) throw new Error(`Another service answered with ${response.status}`)
  return response.json()
}
