import type { Page } from 'playwright'

/** In milliseconds, at 60 frames a second. */
const frameTime = 1000 / 60

/**
 * Runs in the page: answers after the next click, once a frame was painted in which the dialog and its options can be
 * seen.
 */
function countFrames(): Promise<number> {
  const isSeen = () =>
    document
      .querySelector('[role=dialog] [role=option]')
      ?.checkVisibility({ opacityProperty: true, visibilityProperty: true })
  return new Promise(resolve => {
    let frames = 0
    const look = () => {
      frames++
      if (isSeen()) setTimeout(resolve, 0, frames)
      else requestAnimationFrame(look)
    }
    addEventListener('click', () => requestAnimationFrame(look), { capture: true, once: true })
  })
}

interface DialogOpening {
  frames: number
  /** Milliseconds of the thread's own time: what others do on the machine does not count. */
  busy: number
}

/**
 * From the click to the painted dialog, five times; the opening before them loads its code.
 * A few long frames count as the many that their work would fill.
 */
export async function openDialogs(page: Page): Promise<DialogOpening[]> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const busyTime = async () =>
    ((await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) *
    1000
  const runs: DialogOpening[] = []
  for (let run = 0; run <= 5; run++) {
    await page.getByRole('button', { name: 'Open' }).hover()
    await page.mouse.down()
    const before = await busyTime()
    const [frames] = await Promise.all([
      page.evaluate(countFrames),
      page.waitForTimeout(50).then(() => page.mouse.up()),
    ])
    const busy = (await busyTime()) - before
    runs.push({ frames: Math.max(frames, Math.ceil(busy / frameTime)), busy })
    await page.waitForTimeout(400)
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
  }
  return runs.slice(1)
}
