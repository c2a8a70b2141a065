import './load.css'

/** Only inside a button or a toast. What loads as a whole shows skeletons. */
export const Spinner = () => <span class="ui-spinner" aria-hidden="true" />
