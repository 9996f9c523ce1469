/*
 * Plays scripted exchanges between the main window, its page and the user on fake platform parts,
 * with the clock in the hands of the test. Each table row gives the steps, the user's answers to
 * the warnings, the question ids that the page should receive, and whether the window ends up
 * closed. A null among the questions tells the page that its question is withdrawn because the
 * main process asks instead. Two further tests cover replies from elsewhere and a warning that is
 * still open.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeDialogs, type FakeDialogs } from '../../platform/dialogs.fake.ts'
import { createFakeMessages } from '../../platform/messages.fake.ts'
import { createFakeWindows, type FakeWindow } from '../../platform/windows.fake.ts'
import { CLOSE_REPLY_MESSAGE } from '../../shared/contracts/windowClose.ts'
import { protectMainWindow } from './closeGuard.ts'

/**
 * Shared by all tests, unlike dialogs and window. A guard whose window was left open keeps
 * listening here, and tells replies apart by the sender's id.
 */
const messages = createFakeMessages()
const windows = createFakeWindows()
let dialogs: FakeDialogs
let window: FakeWindow

const openWindow = () => windows.create({ width: 1, height: 1, show: true, bridge: 'main' })

beforeEach(() => {
  vi.useFakeTimers()
  dialogs = createFakeDialogs()
  window = openWindow()
  protectMainWindow({ messages, dialogs }, window)
})
afterEach(() => vi.useRealTimers())

/**
 * Steps are functions because the table is built before beforeEach has assigned the window; they
 * look it up only when they run.
 */
type Step = () => unknown

const press: Step = () => window.attemptClose()
const crash: Step = () => window.crashPage()
/**
 * The async form also lets promise callbacks run while the clock moves on.
 */
const wait =
  (ms: number): Step =>
  () =>
    vi.advanceTimersByTimeAsync(ms)
const say =
  (id: number, action: string): Step =>
  () =>
    messages.tell(window, CLOSE_REPLY_MESSAGE, id, action)

/**
 * Positions of the buttons in the warning, cancel first.
 */
const CANCEL = 0
const CONTINUE = 1

// In "or try again later" the timeout withdraws question 1, so the next press asks question 2 and
// the late "shown" for 1 is ignored. In "a repeated one must be shown again" the second press
// starts a new 4 seconds, although the question had been shown before.
test.each<
  [title: string, steps: Step[], warnings: number[], questions: (number | null)[], isClosed: boolean]
>([
  ['a second press before the answer changes nothing', [press, press], [], [1], false],
  ['a confirmation closes', [press, say(1, 'shown'), say(1, 'confirm')], [], [1], true],
  ['only what was shown can be confirmed', [press, say(1, 'confirm')], [], [1], false],
  ['a shown question has all the time', [press, say(1, 'shown'), wait(60_000)], [], [1], false],
  [
    'a further press repeats it',
    [press, say(1, 'shown'), press, say(1, 'shown'), press],
    [],
    [1, 1, 1],
    false,
  ],
  [
    'a repeated one must be shown again',
    [press, say(1, 'shown'), press, wait(4000)],
    [CANCEL],
    [1, 1, null],
    false,
  ],
  [
    'a cancelled one is over',
    [press, say(1, 'cancel'), say(1, 'shown'), say(1, 'confirm'), press],
    [],
    [1, 2],
    false,
  ],
  ['a silent page has 4 seconds', [press, wait(3999)], [], [1], false],
  ['then the user is warned', [press, wait(4000)], [CANCEL], [1, null], false],
  ['twice', [press, wait(4000)], [CONTINUE, CANCEL], [1, null], false],
  ['and may close', [press, wait(4000)], [CONTINUE, CONTINUE], [1, null], true],
  [
    'or try again later',
    [press, wait(4000), press, say(1, 'shown'), say(2, 'shown')],
    [CANCEL],
    [1, null, 2],
    false,
  ],
  ['a lost page cannot be asked', [crash, press], [CONTINUE, CONTINUE], [], true],
  ['nor one that is lost meanwhile', [press, say(1, 'shown'), crash], [CONTINUE, CONTINUE], [1], true],
])('%s', async (_title, steps, warnings, questions, isClosed) => {
  // Queued before the first step, since a warning can open during any of them. Their number is
  // also the number of dialogs expected.
  dialogs.answers.showMessage.push(...warnings)
  for (const step of steps) {
    await step()
    // Moves the clock by nothing, but lets dialog answers take effect before the next step.
    await wait(0)()
  }
  expect(window.contents.sent.map(({ args }) => args[0])).toEqual(questions)
  expect(dialogs.asked).toHaveLength(warnings.length)
  expect(window.isClosed()).toBe(isClosed)
})

test('no other page answers in its place', () => {
  press()
  // The right page, but not its main frame. The other stranger is a different window. Both say
  // "shown" first, because "confirm" alone would be ignored anyway.
  const own = { sender: window.contents, window, fromMainFrame: false, frameUrl: '' }
  for (const stranger of [own, openWindow()])
    for (const action of ['shown', 'confirm']) messages.tell(stranger, CLOSE_REPLY_MESSAGE, 1, action)
  expect(window.isClosed()).toBe(false)
})

test('an open warning keeps further attempts out, and ends with the window', async () => {
  // Held open by hand, so that the second press and the end of the window fall while the first
  // warning is waiting. The late "continue" must then not bring up the second warning.
  const answer = Promise.withResolvers<number>()
  dialogs.answers.showMessage.push(answer.promise)
  crash()
  press()
  press()
  window.destroy()
  answer.resolve(CONTINUE)
  await wait(0)()
  expect(dialogs.asked).toHaveLength(1)
})
