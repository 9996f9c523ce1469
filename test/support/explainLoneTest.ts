import { beforeEach } from 'vitest'

/** Many browser tests go on from the page of the test before them, and fail in odd ways when they are run alone. */
beforeEach(({ task, onTestFailed }) => {
  const before = task.file.tasks.slice(0, task.file.tasks.indexOf(task))
  if (before.every(({ mode }) => mode === 'run')) return
  onTestFailed(() => {
    console.error(
      `"${task.name}" ran without the tests before it. If it goes on from their page, run the whole file.`,
    )
  })
})
