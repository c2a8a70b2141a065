/**
 * Dialogs, elements and services that code refers to by name and no file offers yet.
 *
 * One line a name, sorted. Whoever refers to something that another area still has to build adds its line: `findDialog`,
 * `findElement` and `findService` then accept the name, and answer `undefined` until it exists. Whoever builds it deletes
 * the line. A name that neither stands here nor exists does not compile, and a test fails while a line is out of date.
 */

/** By name: what the dialog is opened with, and its result. */
// biome-ignore lint/suspicious/noEmptyInterface: whoever refers to one adds it
export interface PendingDialogs {}

/** By name: the props. */
export interface PendingElements {
  'tavrik-app-settings': object
  'tavrik-navigation-dialog-footer-content': object
}

/** By name: its methods. */
// biome-ignore lint/suspicious/noEmptyInterface: whoever refers to one adds it
export interface PendingServices {}
