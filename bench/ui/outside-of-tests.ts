/** Stands in for the test runner: a page that is closed needs no clearing away. */
export const onTestFinished = (): void => {}
