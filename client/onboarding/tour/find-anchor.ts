/** A control that the tour points at may still be on its way. */
const usualTries = 11
const pauseMs = 100

/** The first that can be seen. Undefined when none has come, by default within a second. */
export async function findAnchor(selector: string, tries = usualTries): Promise<HTMLElement | undefined> {
  for (let attempt = 1; ; attempt++) {
    const anchor = [...document.querySelectorAll<HTMLElement>(selector)].find(
      element => element.getClientRects().length > 0,
    )
    if (anchor || attempt === tries) return anchor
    await new Promise(resolve => setTimeout(resolve, pauseMs))
  }
}
