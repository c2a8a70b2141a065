import type { DeviceShell } from '#client/core'

/** The phone around the page. Where the phone app's build is tried out in a browser, one that exists in memory. */
export async function findDevice(): Promise<DeviceShell> {
  if (globalThis.tavrikDeviceShell) return globalThis.tavrikDeviceShell
  const { makeVirtualDevice } = await import('./virtual-device')
  globalThis.tavrikVirtualDevice = makeVirtualDevice()
  return globalThis.tavrikVirtualDevice.shell
}
