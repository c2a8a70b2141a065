/*
 * Tests where the store's work is placed: on the page, in a dedicated worker or in a shared one.
 * The first table checks the default for a host, the second how a stored choice and the available
 * workers change it.
 */
import { expect, test, vi } from 'vitest'
import { choosePlace, defaultThreadKind, type Host } from './thread-kind'

const nowhere: Host = {
  environment: 'production',
  isMobileApp: false,
  isInLegacyBrowser: false,
  isInsideDesktopShell: false,
  isInsideAnIframe: false,
}

// Each row names only what differs from `nowhere`; the boolean is whether the device runs iOS.
test.each<[string, Partial<Host>, boolean, string]>([
  ['a browser', {}, false, 'shared'],
  ['the phone app on iOS', { isMobileApp: true }, true, 'page'],
  ['the phone app on Android', { isMobileApp: true }, false, 'dedicated'],
  ['a frame of the phone app on iOS', { isMobileApp: true, isInsideAnIframe: true }, true, 'dedicated'],
  [
    'an old browser of the desktop app in development',
    { environment: 'development', isInsideDesktopShell: true, isInLegacyBrowser: true },
    false,
    'page',
  ],
])('%s', (_case, host, isIOS, place) => expect(defaultThreadKind({ ...nowhere, ...host }, isIOS)).toBe(place))

/**
 * Empty classes will do, as only their presence matters in these cases.
 */
const [SharedWorker, Worker] = [class {}, class {}] as never[]
test.each([
  ['the choice of a person', { SharedWorker, Worker }, 'page', 'page'],
  ['a choice that means nothing', { SharedWorker, Worker }, 'elsewhere', 'shared'],
  ['no shared workers', { Worker }, null, 'dedicated'],
  ['no workers at all', {}, 'shared', 'page'],
])('%s', (_case, workers, stored, place) => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  expect(choosePlace(nowhere, workers, stored)).toBe(place)
})
