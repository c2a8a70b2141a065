/** Which browser shows the page, for style sheets that have to go round its faults. Code asks for abilities instead. */

/**
 * The first that fits counts: most browsers also name those that they descend from. The version stands behind the name.
 */
const browsers: readonly (readonly [name: string, mark: RegExp])[] = [
  ['opera', /\b(?:OPR|Opera|OPiOS)\/([\d.]+)/],
  ['samsungBrowser', /\bSamsungBrowser\/([\d.]+)/],
  ['ucbrowser', /\bUCBrowser\/([\d.]+)/],
  ['vivaldi', /\bVivaldi\/([\d.]+)/],
  ['sleipnir', /\bSleipnir\/([\d.]+)/],
  ['kMelon', /\bK-Meleon\/([\d.]+)/],
  ['qupzilla', /\bQupZilla\/([\d.]+)/],
  ['seamonkey', /\bSeaMonkey\/([\d.]+)/],
  ['sailfish', /\bSailfish.*? (?:Version|Firefox)\/([\d.]+)/],
  ['phantom', /\bPhantomJS\/([\d.]+)/],
  ['silk', /\bSilk\/([\d.]+)/],
  ['tizen', /\bTizen.*? (?:Version|Chrome)\/([\d.]+)/],
  ['bada', /\bBada.*? Dolfin\/([\d.]+)/i],
  ['webos', /\b(?:webOS|hpwOS|Web0S).*?(?:Version|Chrome)\/([\d.]+)/],
  ['blackberry', /\b(?:BlackBerry|BB10|RIM Tablet).*? Version\/([\d.]+)/],
  ['msie', /\b(?:MSIE |Trident\/.*? rv:)([\d.]+)/],
  ['msedge', /\bEdg(?:e|A|iOS)?\/([\d.]+)/],
  ['firefox', /\b(?:Firefox|FxiOS)\/([\d.]+)/],
  ['chrome', /\b(?:(?:Headless)?Chrome|CriOS|Chromium)\/([\d.]+)/],
  ['safari', /\bVersion\/([\d.]+).* Safari\//],
]

const engines: readonly (readonly [name: string, mark: RegExp])[] = [
  ['msie', /\b(?:MSIE|Trident)\b/],
  ['msedge', /\bEdge\//],
  ['blink', /\b(?:(?:Headless)?Chrome|Chromium)\/(?!(?:\d|1\d|2[0-7])\.)/],
  ['webkit', /\bAppleWebKit\//],
  ['gecko', /\bGecko\//],
]

export interface Browser {
  name: string | undefined
  engine: string | undefined
  version: string | undefined
}

export function detectBrowser(userAgent: string): Browser {
  const [name, mark] = browsers.find(([, mark]) => mark.test(userAgent)) ?? []
  const [engine] = engines.find(([, mark]) => mark.test(userAgent)) ?? []
  return { name, engine, version: mark?.exec(userAgent)?.[1] }
}
