/** Runs in the page before anything else: notes when the month or the login stands on the screen, and the longest task. */
export function watchStart() {
  window.start = { shownAfter: 0, longestTask: 0 }
  new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) start.longestTask = Math.max(start.longestTask, duration)
  }).observe({ type: 'longtask', buffered: true })

  const look = () => {
    const figure = document.querySelector('dd')?.textContent
    const isShown = figure ? !figure.includes('—') : document.querySelector('input[type=password]')
    if (isShown) start.shownAfter = performance.now()
    else requestAnimationFrame(look)
  }
  look()
}
