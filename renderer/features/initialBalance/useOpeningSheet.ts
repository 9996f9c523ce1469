import { useCallback, useEffect, useEffectEvent, useState } from 'react'
import type { InitialBalanceRow } from '../../../shared/contracts/requests/initialBalance.ts'
import type { LedgerRow } from '../../../shared/contracts/requests/ledger.ts'
import { failureText } from '../../state/failures/failureText.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { useLatestRequest } from '../../state/requests/latestRequest.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { useIsTabShown, useLoadWhenShown } from '../../state/requests/useLoadWhenShown.ts'
import { bad, good, type Message, tellLateFailure, useIsPageThere } from '../../ui/index.ts'
import {
  type AmountSide,
  catchUpSheet,
  findAmountFault,
  findFirstChange,
  listTypedRows,
  type OpeningSheet,
  openSheet,
  toEntries,
  typeAmount,
} from './openingSheet.ts'

const OUTDATED = '期初科目或余额已被结账或其他操作更新'
const CAUGHT_UP = '已载入最新科目和金额并保留您的修改，请核对后再保存'

/**
 * The opening balances of one ledger in one period: loaded, typed and saved. Mount it anew for another ledger or
 * period, and no answer that comes late finds the wrong rows.
 */
export function useOpeningSheet(ledger: LedgerRow | null, period: string) {
  const canLoad = ledger !== null && bridge.isDesktop && period !== ''
  const [sheet, setSheet] = useState<OpeningSheet | null>(null)
  const [work, setWork] = useState<'loading' | 'saving' | null>(canLoad ? 'loading' : null)
  const [message, setMessage] = useState<Message | null>(null)
  const isPageThere = useIsPageThere()

  const isShown = useIsTabShown()
  const begin = useLatestRequest()

  useLoadWhenShown(period, () => load().finally(() => setWork(null)))

  // Subjects are added and renamed, and months closed, on other pages.
  const catchUp = useEffectEvent((balances: InitialBalanceRow[]) => {
    const caughtUp = sheet && catchUpSheet(sheet, balances)
    if (!caughtUp) return
    setSheet(caughtUp)
    if (findFirstChange(sheet)) setMessage({ tone: 'waiting', text: `${OUTDATED}，${CAUGHT_UP}` })
  })
  const lookAgain = useEffectEvent(async () => {
    if (!canLoad || !sheet || work) return
    const counts = begin()
    // Without an answer the sheet stays as it is: a save looks once more.
    const balances = await bridge.api.initialBalance.list(ledger.id, period).catch(() => null)
    if (balances && counts()) catchUp(balances)
  })
  useEffect(() => {
    if (isShown) lookAgain()
  }, [isShown])

  const type = useCallback((code: string, side: AmountSide, text: string) => {
    setSheet((last) => last && typeAmount(last, code, side, text))
    // Under changed amounts the success of the last save would pass for theirs.
    setMessage((last) => (last?.tone === 'good' ? null : last))
  }, [])

  function refuse(text: string) {
    setMessage(bad(text))
  }

  async function load() {
    if (!canLoad) return
    begin()
    try {
      setSheet(openSheet(await bridge.api.initialBalance.list(ledger.id, period)))
    } catch (error) {
      setSheet(null)
      refuse(failureText(error, '加载期初余额失败'))
    }
  }

  async function refresh() {
    if (work) return
    setMessage(null)
    setWork('loading')
    await load()
    setWork(null)
  }

  async function save() {
    if (work) return
    setMessage(null)
    if (!ledger) return refuse('请先选择账套')
    if (!bridge.isDesktop) return refuse('浏览器预览模式不支持保存期初余额')
    if (!period) return refuse('期初期间不正确')
    if (!sheet) return refuse('期初余额尚未加载，请刷新后再保存')
    const fault = findAmountFault(sheet) ?? (await send(ledger, sheet))
    if (fault) refuse(fault)
    setWork(null)
  }

  /** Answers what went wrong, if anything did. */
  async function send(owner: LedgerRow, saved: OpeningSheet): Promise<string | undefined> {
    const { id } = owner
    begin()
    setWork('saving')
    try {
      // The amounts balance only together with those that nobody has touched.
      const caughtUp = catchUpSheet(saved, await bridge.api.initialBalance.list(id, period))
      if (caughtUp) {
        setSheet(caughtUp)
        throw new Error(isPageThere() ? `${OUTDATED}，本次未保存。${CAUGHT_UP}` : OUTDATED)
      }
      // In a later January, a subject that is not sent goes on following the year before.
      const entries = toEntries(period === owner.start_period ? saved.rows : listTypedRows(saved))
      await succeeded(bridge.api.initialBalance.save({ ledgerId: id, period, entries }))
    } catch (failure) {
      const text = failureText(failure, '保存期初余额失败')
      // The amounts have gone with the page: somebody must hear of it.
      if (!isPageThere()) tellLateFailure({ ledger: owner, period }, text, '期初余额保存')
      return text
    }
    if (!isPageThere()) return
    setSheet({ ...saved, savedRows: saved.rows })
    setMessage(good('期初余额保存成功'))
    await load()
  }

  return { sheet, work, message, type, refresh, save }
}
