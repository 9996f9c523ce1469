/*
 * Drives the entry screen and its actions without rendering anything, against scripted books that
 * record what is sent to them and can delay or refuse a request. A test opens an entry, refreshes
 * it as the tab would, types and saves through the actions, then reads the screen's store, the
 * recorded requests and the stored vouchers. The books, the answers and the recorded questions are
 * renewed before each test, while the ledger store is the one the application code reads for the
 * active period. Answers may still arrive after an action has resolved, so a test either settles
 * before it looks or holds a request to fix the order of events.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { type ScriptedBooks, scriptBooks } from '../books.fake.ts'
import { createEntryActions } from './entryActions.ts'
import { createEntryScreen, getActivePeriod } from './entryScreen.ts'
import { describeUnsaved, readMessage, readModes, readVoucherLabel } from './entryView.ts'
import { createGridCells } from './grid/gridCells.ts'
import { refreshScreen } from './showing.ts'

/**
 * Booked drafts are remembered by object identity, so a test that saves its draft must pass a
 * copy. If this very object were booked, a later entry opened from it would start without a
 * source.
 */
const SOURCE = {
  ledgerId: 3,
  voucherDate: '2026-03-18',
  voucherWord: '转',
  summary: '电子发票',
  sourceRecordId: 8,
  sourceFingerprint: 'f00d',
  amountCents: 500,
  entries: [],
}

let books: ScriptedBooks
/**
 * Replies to the screen's questions, used up from the front. When none is left the reply is false,
 * so a test has to set true for a question that should be agreed to.
 */
let answers: boolean[]
let questions: string[]

beforeEach(() => {
  books = scriptBooks()
  answers = []
  questions = []
})

/**
 * The screen takes its ledger and period from the ledger store at the moment it is created.
 * Opening must come before the first refresh, because until then no answer counts as wanted.
 */
function openEntry(source: Parameters<typeof createEntryScreen>[0] = null) {
  const screen = createEntryScreen(source, async (question) => {
    questions.push(question)
    return answers.shift() ?? false
  })
  const close = screen.open()
  // Ends the subscription to the ledger store, which would otherwise outlive the test and react to
  // month changes of later ones.
  onTestFinished(close)
  const actions = createEntryActions(screen, createGridCells())
  // A function rather than a snapshot: the store replaces its state on a change, so a value read
  // before an action would be stale after it.
  const state = () => screen.store.getState()
  return {
    ...actions,
    screen,
    close,
    state,
    // The token identifies the tab's request. Calling refresh(1) twice repeats the request 1:1, as
    // when the user comes back to the tab, while refresh(1, 2) makes a new one, 1:2. Without an id
    // the tab requests no voucher.
    refresh: (voucherId?: number, key = 1) =>
      refreshScreen(screen, voucherId ? { voucherId, token: `${voucherId}:${key}` } : null, source),
    /** Chooses the month in the header, and answers the date that the voucher has there. */
    visit: async (period: string) => {
      // The month changes first because the refresh reads it from the ledger store. The date is
      // read only after settling, since the list of the month's vouchers may still change it.
      useLedgerStore.getState().updateCurrentLedgerPeriod(period)
      await refreshScreen(screen, null)
      await settle()
      return state().date
    },
    /** Two rows that balance. */
    typeVoucher: (amount: string) => {
      // Only the first row gets a summary; the second stays blank, and is sent blank as well.
      actions.updateRow(0, 'summary', '付款')
      for (const [row, code, side] of [
        [0, '6602', 'debit'],
        [1, '1001', 'credit'],
      ] as const) {
        actions.handleSubjectInput(row, code)
        // The options are filed under the row's id, not its index, and the input just before has
        // put them there. The state is therefore read again here, and the first option is taken.
        actions.selectSubject(row, state().subjectOptions.get(state().rows[row]!.id)![0]!)
        actions.updateAmount(row, side, amount)
      }
    },
    isUnsaved: () => describeUnsaved(state(), readModes(state(), getActivePeriod()).canEditFields).isUnsaved,
  }
}

/**
 * Counts since the test began, or since the test last emptied the list by setting its length to 0.
 */
function countRequests(name: string): number {
  return books.sent.filter(([request]) => request === name).length
}

const DATE_REFUSAL = '凭证日期必须在当前会计期间内（2026-03-01 ~ 2026-03-31）'

/** Lets the answers of the books arrive. */
const settle = () => new Promise((resolve) => setTimeout(resolve, 5))

/** Stops a request until the returned function is called. */
function hold(name: string): () => void {
  const gate = Promise.withResolvers<void>()
  // The hook stays in place after the release, but its promise is resolved by then, so later
  // requests of the same name pass without delay.
  books.before[name] = () => gate.promise
  return gate.resolve
}

test('a saved voucher makes way for the next one, with one list of the period', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.handleDateChange('2026-03-20')
  entry.typeVoucher('12.')
  expect(entry.isUnsaved()).toBe(true)
  books.sent.length = 0
  // Both presses start before either is answered. Only one voucher:save may come out of them, or
  // the voucher would be booked twice.
  await Promise.all([entry.handleSave(), entry.handleSave()])
  await settle()

  // Sorted, because the order in which the requests go out is not part of what is checked here.
  expect(books.sent.map(([request]) => request).toSorted()).toEqual([
    'subject:search',
    'subject:search',
    'voucher:list',
    'voucher:nextNumber',
    'voucher:save',
  ])
  // Amounts go out as typed, including the trailing point of 12. with no digits behind it.
  expect(books.sent.find(([request]) => request === 'voucher:save')![1]).toEqual({
    ledgerId: 3,
    voucherDate: '2026-03-20',
    voucherWord: '记',
    entries: [
      { summary: '付款', subjectCode: '6602', debitAmount: '12.', creditAmount: '', cashFlowItemId: null },
      { summary: '', subjectCode: '1001', debitAmount: '', creditAmount: '12.', cashFlowItemId: null },
    ],
  })
  expect(entry.state().message).toEqual({ tone: 'good', text: '凭证已保存（记-0001）' })
  expect(entry.state()).toMatchObject({ date: '2026-03-20', loadedVoucher: null, saving: false })
  expect(readVoucherLabel(entry.state())).toBe('记-0002')
  expect(entry.isUnsaved()).toBe(false)
})

test('the next voucher can be typed before its date is known, and a typed date stays', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  // With the list held, the date of the next voucher cannot be derived yet. The second press below
  // then meets a fresh voucher and must neither lock it nor replace the message of the save.
  const answerList = hold('voucher:list')
  await entry.handleSave()
  await entry.handleSave()
  expect(entry.state().message?.text).toBe('凭证已保存（记-0001）')
  expect(readModes(entry.state(), '2026-03').canEditFields).toBe(true)
  entry.handleDateChange('2026-03-09')
  answerList()
  await settle()
  // The saved voucher was dated 2026-03-01, so the late list yields that as the default. It is
  // recorded as the default, yet does not overwrite the typed 2026-03-09.
  expect(entry.state()).toMatchObject({ date: '2026-03-09', defaultDate: '2026-03-01' })
})

test('a typed date stays, also when the voucher had it already', async () => {
  await saveEarlierVoucher()
  const entry = openEntry()
  const answerList = hold('voucher:list')
  await entry.refresh()
  // The bare day 1 becomes 2026-03-01 in the active month, which is the date the voucher shows
  // while the list is held. Typing it must still count as a choice, or the list would move the
  // date to the 20th.
  const currentTarget = { value: '1' }
  entry.handleDateInputKeyDown({ key: 'Enter', preventDefault() {}, currentTarget } as never)
  answerList()
  await settle()
  expect(entry.state()).toMatchObject({ date: '2026-03-01', defaultDate: '2026-03-20' })
})

test('the voucher before a new one is the one that was saved a moment ago', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  await entry.handleSave()
  await settle()
  entry.typeVoucher('6')
  const answerList = hold('voucher:list')
  await entry.handleSave()
  // Not awaited here, because the step cannot finish before the list is released on the next line.
  // Taken from the list known before the second save, the step would lead to voucher 1 instead of
  // 2.
  const step = entry.handleSwitchVoucher('prev')
  answerList()
  await step
  expect(entry.state().loadedVoucher?.id).toBe(2)
})

test('what happens after a save has reached the books does not call it into question', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  // The save is under way when its surroundings change: April is closed, the user moves there, and
  // the requests for number and list begin to fail. None of this may turn a stored voucher into a
  // reported failure, or leave its rows behind to be saved again.
  const answerSave = hold('voucher:save')
  const save = entry.handleSave()
  books.closedPeriods.add('2026-04')
  useLedgerStore.getState().updateCurrentLedgerPeriod('2026-04')
  const refresh = entry.refresh()
  books.before['voucher:nextNumber'] = () => Promise.reject(new Error('期间已结账'))
  books.before['voucher:list'] = () => Promise.reject(new Error('数据库忙'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  answerSave()
  await Promise.all([save, refresh])
  await settle()
  expect(books.vouchers).toHaveLength(1)
  expect(entry.state().rows.every((row) => row.summary === '' && row.debit === '')).toBe(true)
  // A change of month clears the message, but here it happens before the save is answered, so the
  // success told afterwards remains. Without a readable list the new voucher falls back to the
  // first of April.
  expect(entry.state()).toMatchObject({ date: '2026-04-01', message: { text: '凭证已保存（记-0001）' } })
})

test('a voucher asked for while another is being saved is shown after that, and the save is told', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  await entry.handleSave()
  await settle()
  entry.typeVoucher('6')
  const answerSave = hold('voucher:save')
  const save = entry.handleSave()
  // The request for voucher 1 arrives while the second voucher is still being saved. Both outcomes
  // must show: voucher 1 on screen, and the message naming 0002, the one just saved.
  const refresh = entry.refresh(1)
  answerSave()
  await Promise.all([save, refresh])
  await settle()
  expect(entry.state()).toMatchObject({
    loadedVoucher: { id: 1 },
    message: { text: '凭证已保存（记-0002）' },
  })
})

test('the press that hands in an impossible date saves nothing under the date before', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  // Leaving the date field and pressing save can be one and the same click. The voucher balances
  // and still has its valid earlier date, so a save that ignored the fresh refusal would book it
  // under a date the user meant to replace.
  entry.handleDateChange('2026-04-05')
  await entry.handleSave()
  expect(books.vouchers).toEqual([])
  expect(readMessage(entry.state())?.text).toBe(DATE_REFUSAL)
})

test('a refused date is told until another is typed or the voucher is saved', async () => {
  // Only the clocks are faked. Timeouts stay real, because settle waits on one and would never
  // resolve otherwise.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const entry = openEntry()
  await entry.refresh()
  const told = () => readMessage(entry.state())?.text
  const pressEnter = (value: string) =>
    entry.handleDateInputKeyDown({ key: 'Enter', preventDefault() {}, currentTarget: { value } } as never)
  entry.handleDateChange('2027-01-04')
  pressEnter('2026/03/01')
  expect(told()).toBe(DATE_REFUSAL)
  entry.handleDateChange('2026-03-01')
  pressEnter('1')
  expect(told()).toBeUndefined()

  // The first round saves a new voucher, the second a change to it, which is why each round ends
  // by showing voucher 1 and opening it for changes.
  for (const outcome of ['凭证已保存（记-0001）', '凭证已更新（记-0001）']) {
    entry.handleDateChange('2027-01-04')
    entry.typeVoucher('-5')
    // A bad amount is told ahead of the refused date. Once the amount is put right the refusal
    // shows again, so it was covered and not forgotten.
    expect(told()).toMatch(/^金额/)
    entry.typeVoucher('5')
    allocate(entry)
    expect(told()).toBe(DATE_REFUSAL)
    // Moves the clock on, so that the save no longer counts as part of the press that handed in
    // the refused date.
    vi.advanceTimersByTime(1000)
    await entry.handleSave()
    expect(told()).toBe(outcome)
    await entry.refresh(1)
    entry.handleEnableEdit()
  }
  entry.handleDateChange('2027-01-04')
  await entry.visit('2026-02')
  expect(told()).toBeUndefined()
})

test('a later press saves, also when the clock was set back in between', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  entry.handleDateChange('2026-04-05')
  vi.advanceTimersByTime(1000)
  // One second has passed, but the wall clock now reads almost an hour before the refusal.
  // Measured by it, the elapsed time would be negative and the save would go on being ignored; a
  // clock that only runs forward gives 1000 milliseconds.
  vi.setSystemTime(Date.now() - 3_600_000)
  await entry.handleSave()
  expect(books.vouchers).toHaveLength(1)
})

test('a second press leaves the good news of a save standing, and another month takes it away', async () => {
  const entry = openEntry()
  await entry.refresh()
  // The second press finds nothing to save. Its complaint would hide the success, so the earlier
  // message is expected to stand.
  const saveTwice = async () => {
    await entry.handleSave()
    await settle()
    await entry.handleSave()
    return entry.state().message?.text
  }
  entry.typeVoucher('5')
  expect(await saveTwice()).toBe('凭证已保存（记-0001）')
  await entry.refresh(1)
  entry.handleEnableEdit()
  entry.typeVoucher('6')
  expect(await saveTwice()).toBe('凭证已更新（记-0001）')
  await entry.visit('2026-02')
  expect(entry.state().message).toBeNull()
  await entry.handleNewVoucher()
  // With the message gone after the change of month, the same press on an empty voucher does tell
  // its complaint.
  expect(await saveTwice()).toBe('至少需要两条有效分录')
})

test.each(['voucher:save', 'subject:search'])(
  'where %s is refused, everything stays as it was typed',
  async (request) => {
    const entry = openEntry()
    await entry.refresh()
    entry.typeVoucher('5')
    const { rows } = entry.state()
    books.before[request] = () => Promise.reject(new Error('登录态已失效'))
    await entry.handleSave()
    expect(books.vouchers).toEqual([])
    expect(entry.state()).toMatchObject({ saving: false, message: { tone: 'bad', text: '登录态已失效' } })
    // Compares the array itself and not just its contents: a refused save must not rebuild the
    // rows.
    expect(entry.state().rows).toBe(rows)
  },
)

test('a voucher is shown by its id and its period, changed, and closed to changes again', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  await entry.handleSave()
  await settle()
  books.sent.length = 0
  await entry.handleSwitchVoucher('prev')
  expect(entry.state().loadedVoucher?.id).toBe(1)
  // The list of the period is requested in the background, so it may go out after the switch has
  // resolved. The voucher itself is read by its id first, without waiting for that list.
  await vi.waitFor(() =>
    expect(books.sent).toEqual([
      ['voucher:list', { ledgerId: 3, voucherId: 1 }],
      ['voucher:entries', 1],
      ['voucher:list', { ledgerId: 3, period: '2026-03' }],
    ]),
  )
  await entry.handleSave()
  expect(entry.state().message?.text).toBe('当前凭证为已保存状态，请先点击“修改”后再编辑。')

  entry.handleEnableEdit()
  expect(entry.isUnsaved()).toBe(false)
  entry.updateAmount(0, 'debit', '7.5')
  entry.updateAmount(1, 'credit', '7.50')
  expect(entry.isUnsaved()).toBe(true)
  await entry.handleSave()
  expect(entry.state()).toMatchObject({ isEditMode: false, message: { text: '凭证已更新（记-0001）' } })
  expect(entry.isUnsaved()).toBe(false)
  // 7.5 and 7.50 are both 750 cents, so the differently written sides balance.
  expect(books.entries.get(1)!.map((row) => row.debit_amount)).toEqual([750, 0])
})

test('a change says from which entries it began, also when others have come meanwhile', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  await entry.handleSave()
  await entry.refresh(1)
  // Stands for a change made elsewhere: voucher 1 gets entries under a new id, which only a
  // refresh brings to the screen.
  const replaceEntries = (id: number) => books.entries.set(1, [{ ...books.entries.get(1)![0]!, id }])
  const save = async () => {
    await entry.handleSave()
    return books.sent.findLast(([request]) => request === 'voucher:update')![1]
  }
  replaceEntries(7)
  await entry.refresh()
  entry.handleEnableEdit()
  entry.typeVoucher('6')
  // Entries 8 arrive after editing began from entries 7. The update must go on naming 7, so that
  // the books can tell that it was based on something older.
  replaceEntries(8)
  await entry.refresh()
  expect(await save()).toMatchObject({ basedOnEntryId: 7 })

  await settle()
  entry.handleEnableEdit()
  // Opening the voucher again after the update takes the ids of the entries stored by then, not
  // the 7 of the change before.
  expect(await save()).toMatchObject({ basedOnEntryId: books.entries.get(1)![0]!.id })
})

test('typed input is not replaced without a question', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  await entry.handleSave()
  await settle()
  // One summary in an otherwise empty voucher is already input worth a question. No answer has
  // been queued, so the first request is declined.
  entry.updateRow(0, 'summary', '半张')

  await entry.refresh(1)
  expect(questions).toEqual(['当前新凭证尚未保存，切换后将丢失输入内容。是否继续？'])
  expect(entry.state().rows[0]!.summary).toBe('半张')
  // The request was set aside: coming back to the tab doesn't ask again.
  await entry.refresh(1)
  expect(questions).toHaveLength(1)

  answers = [true]
  await entry.refresh(1, 2)
  expect(entry.state().loadedVoucher?.id).toBe(1)

  entry.handleEnableEdit()
  entry.updateAmount(0, 'debit', '6')
  // Here yes means to save first and then switch. The sides are 6 and 5, so the save is refused,
  // and the switch must not go ahead and drop the change.
  answers = [true]
  await entry.refresh(1, 3)
  expect(questions.at(-1)).toBe('当前凭证未保存，是否先保存后再切换？')
  expect(entry.state()).toMatchObject({ isEditMode: true, message: { text: '借贷不平衡，无法保存' } })
  expect(entry.state().rows[0]!.debit).toBe('6')
})

test('a request is followed again in another period, until the user has turned to a new voucher', async () => {
  const entry = openEntry()
  await entry.refresh()
  for (const amount of ['5', '6']) {
    entry.typeVoucher(amount)
    await entry.handleSave()
    await settle()
  }
  await entry.refresh(1)
  await settle()
  await entry.handleSwitchVoucher('next')
  await settle()
  // Request 1:1 was already followed in March, so repeating it leaves voucher 2, which the user
  // stepped to, in place. In April the same token counts as not yet followed.
  await entry.refresh(1)
  expect(entry.state().loadedVoucher?.id).toBe(2)
  useLedgerStore.getState().updateCurrentLedgerPeriod('2026-04')
  await entry.refresh(1)
  expect(entry.state().loadedVoucher?.id).toBe(1)
  // Turning to a new voucher sets the request aside for good, so even another change of period
  // does not bring voucher 1 back.
  await entry.handleNewVoucher()
  useLedgerStore.getState().updateCurrentLedgerPeriod('2026-03')
  await entry.refresh(1)
  expect(entry.state().loadedVoucher).toBeNull()
})

test('a voucher on its way into another period is not taken for deleted; a deleted one is', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  await entry.handleSave()
  await settle()
  await entry.handleSwitchVoucher('prev')
  useLedgerStore.getState().updateCurrentLedgerPeriod('2026-04')
  entry.handleEnableEdit()
  entry.handleDateChange('2026-04-02')
  // Voucher 1 is still stored in March, so April's list lacks it. Its absence there must not be
  // taken for deletion while the user is moving it.
  await entry.refresh()
  expect(entry.state()).toMatchObject({ date: '2026-04-02', isEditMode: true, loadedVoucher: { id: 1 } })

  books.vouchers[0]!.status = 3
  await entry.refresh()
  expect(entry.state()).toMatchObject({
    loadedVoucher: null,
    message: { tone: 'good', text: '当前凭证已被删除，凭证录入已恢复为新建状态。' },
  })
})

test('a period closed elsewhere closes the grid', async () => {
  const entry = openEntry()
  await entry.refresh()
  books.closedPeriods.add('2026-03')
  await entry.refresh()
  expect(readModes(entry.state(), '2026-03')).toMatchObject({ isClosedPeriod: true, canEditFields: false })
  // Emptied so that the check below proves that neither saving nor starting a new voucher sends
  // anything in a closed period.
  books.sent.length = 0
  await entry.handleSave()
  await entry.handleNewVoucher()
  expect(books.sent).toEqual([])
  expect(entry.state().message?.text).toMatch(/^当前会计期间（2026-03）已结账/)
})

test('a voucher of a closed month is not opened for changes from the next month either', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  await entry.handleSave()
  books.closedPeriods.add('2026-03')
  useLedgerStore.getState().updateCurrentLedgerPeriod('2026-04')
  await entry.refresh(1)
  // The active period, April, is open. What decides is the voucher's own month, and the message
  // names 2026-03 accordingly.
  entry.handleEnableEdit()
  expect(entry.state().isEditMode).toBe(false)
  expect(entry.state().message?.text).toMatch(/^当前会计期间（2026-03）已结账/)
})

test('a voucher filled in from an electronic one keeps its date, names its source, and is offered once', async () => {
  const source = { ...SOURCE }
  const entry = openEntry(source)
  expect(describeUnsaved(entry.state(), true)).toMatchObject({
    label: '凭证录入 · 电子凭证预填',
    isUnsaved: true,
  })
  await entry.refresh()
  expect(entry.state().date).toBe('2026-03-18')
  entry.typeVoucher('5')
  await entry.handleSave()
  expect(books.sent.find(([request]) => request === 'voucher:save')![1]).toMatchObject({
    sourceRecordId: 8,
    sourceFingerprint: 'f00d',
  })
  expect(entry.state().electronicSource).toBeNull()
  expect(countRequests('voucher:save')).toBe(1)

  // The tab still holds the draft when its ledger is chosen again.
  const again = openEntry(source)
  await again.refresh()
  expect([again.state().electronicSource, again.isUnsaved()]).toEqual([null, false])
})

test('a pre-filled voucher is not offered again either when its user had left before it was saved', async () => {
  const source = { ...SOURCE }
  const entry = openEntry(source)
  await entry.refresh()
  entry.typeVoucher('5')
  const answerSave = hold('voucher:save')
  const save = entry.handleSave()
  // The screen no longer wants answers after this, yet the draft must still be noted as booked
  // when the save succeeds.
  entry.close()
  answerSave()
  await save
  expect(openEntry(source).state().electronicSource).toBeNull()
})

test('a pre-filled voucher keeps its document until the user lets it go, also without its summary', async () => {
  await saveEarlierVoucher()
  const entry = openEntry(SOURCE)
  await entry.refresh()
  await settle()
  // Without its summary the voucher may look blank, but it still carries the electronic source.
  // Stepping away therefore has to ask, and the unanswered question counts as no.
  entry.updateRow(0, 'summary', '')
  await entry.handleSwitchVoucher('prev')
  expect(questions).toEqual(['当前新凭证尚未保存，切换后将丢失输入内容。是否继续？'])
  expect(entry.state()).toMatchObject({ loadedVoucher: null, electronicSource: SOURCE })
})

type Entry = ReturnType<typeof openEntry>

/** March has one voucher then, of the 20th. */
async function saveEarlierVoucher() {
  const entry = openEntry()
  await entry.refresh()
  entry.handleDateChange('2026-03-20')
  entry.typeVoucher('5')
  await entry.handleSave()
}

test.each([
  '2026-03-18',
  // The first is also the date that a voucher has while its month is being read.
  '2026-03-01',
])('an empty voucher gets the typed date %s back with its month', async (typed) => {
  await saveEarlierVoucher()
  const entry = openEntry()
  await entry.visit('2026-03')
  entry.handleDateChange(typed)
  // An empty voucher follows the month shown, and each month keeps the date typed in it: February
  // starts at its first, then holds the 7th, while March gives back its own typed date instead of
  // the default of the 20th.
  expect(await entry.visit('2026-02')).toBe('2026-02-01')
  entry.handleDateChange('2026-02-07')
  expect(await entry.visit('2026-03')).toBe(typed)
  expect(entry.isUnsaved()).toBe(true)
  expect(await entry.visit('2026-02')).toBe('2026-02-07')
})

test.each([
  ['half-typed', null, '2026-03-20'],
  ['pre-filled', SOURCE, '2026-03-18'],
])('a %s voucher is not booked in a month that was only looked at', async (_, source, date) => {
  await saveEarlierVoucher()
  const entry = openEntry(source)
  await entry.visit('2026-03')
  entry.typeVoucher('6')
  // Once it holds something, the voucher keeps its date when the month changes. Saving in February
  // is then refused, rather than booking it there under a date nobody typed.
  expect(await entry.visit('2026-02')).toBe(date)
  await entry.handleSave()
  expect(entry.state().message?.text).toBe('凭证日期必须在当前会计期间内（2026-02-01 ~ 2026-02-28）')
  entry.handleDateChange('2026-02-07')
  expect(await entry.visit('2026-03')).toBe('2026-02-07')
  expect(books.vouchers).toHaveLength(1)
})

test('whoever may only look at another month goes on entering vouchers in the ledger’s own', async () => {
  const entry = openEntry()
  await entry.visit('2026-03')
  entry.typeVoucher('6')
  // Taken before the visit, so that putting these ledgers back makes March the ledger's own period
  // again while the user looks at February.
  const { ledgers, setLedgers } = useLedgerStore.getState()
  await entry.visit('2026-02')
  // The books have refused to store the other month.
  setLedgers(ledgers)
  entry.handleDateChange('2026-02-07')
  // Both dates are acceptable: the one in February by the active month, the one in March by the
  // ledger's own period.
  entry.handleDateChange('2026-03-09')
  await entry.handleSave()
  expect(entry.state().message?.text).toBe('凭证已保存（记-0001）')
  expect(books.vouchers.map(({ voucher_date }) => voucher_date)).toEqual(['2026-03-09'])
})

test('a voucher typed before its month was read keeps that month', async () => {
  const entry = openEntry()
  const answerList = hold('voucher:list')
  await entry.refresh()
  // At this point the date is only the provisional first of March. Typing ties the voucher to it,
  // so neither the visit to February nor the late list may move it.
  entry.typeVoucher('6')
  const date = entry.visit('2026-02')
  answerList()
  expect(await date).toBe('2026-03-01')
})

test.each<[string, (entry: Entry) => Promise<void>]>([
  ['a save in another month', (entry) => entry.handleSave()],
  ['新建', (entry) => entry.handleNewVoucher()],
])('after %s the next voucher knows nothing of the typed date', async (_, leave) => {
  await saveEarlierVoucher()
  const entry = openEntry()
  await entry.visit('2026-03')
  entry.handleDateChange('2026-03-18')
  await entry.visit('2026-02')
  // Typed only after the visit, while the voucher was empty and could take on February's date.
  // Typed earlier, it would have stayed in March and its save would have been refused.
  entry.typeVoucher('6')
  await leave(entry)
  expect(await entry.visit('2026-03')).toBe('2026-03-20')
})

test('other defaults reach an open screen, but date no voucher that holds anything', async () => {
  await saveEarlierVoucher()
  const entry = openEntry()
  await entry.refresh()
  await settle()
  expect(entry.state().date).toBe('2026-03-20')
  books.defaults.default_voucher_word = '转'
  books.defaults.new_voucher_date_strategy = 'period_start'
  await entry.refresh()
  await settle()
  expect([readVoucherLabel(entry.state()), entry.state().date]).toEqual(['转-0002', '2026-03-01'])
  entry.typeVoucher('6')
  // By this strategy the date would be the 20th again, but the voucher now has content, so the
  // changed default no longer touches its date.
  books.defaults.new_voucher_date_strategy = 'last_voucher_date'
  await entry.refresh()
  await settle()
  expect(entry.state().date).toBe('2026-03-01')
})

test('by period_start the next voucher is dated at once, before the others of the period are known', async () => {
  books.defaults.new_voucher_date_strategy = 'period_start'
  const entry = openEntry()
  await entry.refresh()
  await settle()
  entry.handleDateChange('2026-03-25')
  entry.typeVoucher('5')
  // Never released. The save has to finish and date the next voucher without the list, and the
  // typed 25th must not carry over.
  hold('voucher:list')
  await entry.handleSave()
  expect(entry.state()).toMatchObject({ date: '2026-03-01', message: { text: '凭证已保存（记-0001）' } })
})

test.each([
  ['stayed in front', () => {}],
  ['has just come back', (entry: Entry) => entry.refresh()],
])('on a page that %s no voucher is stored under the new name of a subject unseen', async (_, comeBack) => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  const cash = books.subjects.findIndex(({ code }) => code === '1001')
  books.subjects[cash] = { ...books.subjects[cash]!, name: '备用金' }
  const answerSubjects = hold('subject:list')
  const refresh = comeBack(entry)
  // The save starts while the subjects are still being read. It has to wait for them, or it would
  // store the voucher before the user has seen the name 备用金.
  const save = entry.handleSave()
  answerSubjects()
  await Promise.all([refresh, save])
  expect(books.vouchers).toEqual([])
  expect(entry.state()).toMatchObject({ saving: false, message: { text: expect.stringContaining('核对') } })
  expect(entry.state().rows[1]).toMatchObject({ subjectName: '备用金', credit: '5' })
  // Pressed twice, it is still one press.
  await entry.handleSave()
  expect(books.vouchers).toEqual([])
  vi.advanceTimersByTime(1000)
  await entry.handleSave()
  expect(books.vouchers).toHaveLength(1)
})

test('where no chart could be read, the reason is told in place of a missing subject, until one is read', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  books.before['subject:list'] = () => Promise.reject(new Error('登录态已失效'))
  const entry = openEntry()
  await entry.refresh()
  await settle()
  expect(readMessage(entry.state())?.text).toBe('登录态已失效')
  // Amounts without subjects would normally be refused for a missing subject. As no chart was
  // read, that would blame the user, so the reason for the failed read is told instead.
  entry.updateAmount(0, 'debit', '5')
  entry.updateAmount(1, 'credit', '5')
  await entry.handleSave()
  expect(entry.state().message?.text).toBe('登录态已失效')

  books.before['subject:list'] = undefined
  await entry.handleNewVoucher()
  await entry.refresh()
  expect(readMessage(entry.state())).toBeNull()
})

test('a waiting voucher shows what has become of its subjects, and a stored one keeps a code that is gone', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  await entry.handleSave()
  await settle()
  entry.typeVoucher('6')
  const readSubjects = () => entry.state().rows.map(({ subjectInput }) => subjectInput)
  const cash = books.subjects.findIndex(({ code }) => code === '1001')
  books.subjects[cash] = { ...books.subjects[cash]!, name: '备用金' }
  await entry.refresh()
  await settle()
  expect(readSubjects()).toEqual(['6602 管理费用', '1001 备用金', '', ''])

  // Removing the subject empties it in the waiting voucher, which then cannot be saved. The stored
  // voucher shown below keeps its code and the name it was stored under, even after another
  // refresh.
  books.subjects.splice(cash, 1)
  await entry.refresh()
  await settle()
  expect(readSubjects()).toEqual(['6602 管理费用', '', '', ''])
  await entry.handleSave()
  expect(entry.state().message?.text).toBe('第 2 行缺少会计科目')

  answers = [true]
  await entry.refresh(1)
  expect(readSubjects()).toEqual(['6602 管理费用', '1001 库存现金', '', ''])
  await entry.refresh(1)
  await settle()
  expect(readSubjects()).toEqual(['6602 管理费用', '1001 库存现金', '', ''])
})

test('a saved voucher that was only opened for changes is not unsaved when a subject becomes a cash subject', async () => {
  const entry = openEntry()
  await entry.refresh()
  entry.typeVoucher('5')
  await entry.handleSave()
  await entry.refresh(1)
  entry.handleEnableEdit()
  const setCash = async (is_cash_flow: number) => {
    const expenses = books.subjects.findIndex(({ code }) => code === '6602')
    // Replaces the subject object with a changed copy. The flag alone must not mark an untouched
    // voucher as unsaved, whereas a typed amount keeps it unsaved whichever way the flag is
    // switched.
    books.subjects[expenses] = { ...books.subjects[expenses]!, is_cash_flow }
    await entry.refresh()
    await settle()
    return entry.isUnsaved()
  }
  expect(await setCash(1)).toBe(false)
  entry.updateAmount(0, 'debit', '6')
  expect(await setCash(0)).toBe(true)
})

function retypeSubject(entry: Entry, row: number, code: string) {
  entry.handleSubjectInput(row, code)
  entry.selectSubject(row, entry.state().subjectOptions.get(entry.state().rows[row]!.id)![0]!)
}

/**
 * Gives the second row, the cash side of the typed voucher, item 1 and confirms it. The draft
 * exists between opening and applying, so the order matters.
 */
function allocate(entry: Entry) {
  entry.openCashFlowDialog()
  entry.changeCashFlowDraftItem(entry.state().rows[1]!.id, '1')
  entry.applyCashFlowAllocation()
}

/**
 * Each case names a correction and the item expected on the cash row after the update. Null means
 * that the earlier allocation no longer fits and must be dropped instead of being sent along.
 */
const CORRECTIONS: [change: string, itemId: number | null, correct: (entry: Entry) => void][] = [
  ['another subject', null, (entry) => retypeSubject(entry, 0, '2202')],
  ['the same subject typed again', 1, (entry) => retypeSubject(entry, 0, '6602')],
  ['the same cash subject typed again', 1, (entry) => retypeSubject(entry, 1, '1001')],
  ['another cash subject', null, (entry) => retypeSubject(entry, 1, '100201')],
  [
    'exchanged sides',
    null,
    (entry) => {
      entry.updateAmount(0, 'credit', '10')
      entry.updateAmount(1, 'debit', '10')
    },
  ],
  [
    'other amounts and summaries',
    1,
    (entry) => {
      entry.updateRow(0, 'summary', '更正')
      entry.updateAmount(0, 'debit', '20')
      // The amount passes through blank on its way to 20, as it does while a user retypes it. That
      // moment must not cost the row its item.
      entry.updateAmount(1, 'credit', '')
      entry.updateAmount(1, 'credit', '20')
    },
  ],
  [
    'another subject after a confirmed allocation',
    1,
    (entry) => {
      // Confirmed during this very edit, the item survives a change of the other subject, unlike
      // in the first case, where it was only carried over from the stored voucher.
      allocate(entry)
      retypeSubject(entry, 0, '2202')
    },
  ],
]

test.each(CORRECTIONS)(
  'corrected with %s, a voucher is sent with the cash-flow item %s',
  async (_, itemId, correct) => {
    const entry = openEntry()
    await entry.refresh()
    entry.typeVoucher('10')
    allocate(entry)
    await entry.handleSave()
    await entry.refresh(1)
    entry.handleEnableEdit()
    correct(entry)
    await entry.handleSave()
    // Proves that the update was sent. Otherwise the cases expecting item 1 would pass on the
    // entries left from the first save.
    expect(countRequests('voucher:update')).toBe(1)
    expect(books.entries.get(1)?.[1]?.cash_flow_item_id).toBe(itemId)
  },
)
