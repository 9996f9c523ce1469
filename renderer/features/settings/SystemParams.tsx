/*
 * Shows the system-wide parameters for vouchers, with the log folder's panel below them.
 * useSystemParams supplies the values and the saving, and a control sends `change` a patch with
 * the one key it is bound to. The log folder's buttons run actions of their own and don't wait for
 * the save button. Both halves write to the same message line, so the later outcome replaces the
 * earlier one.
 */
import { useState } from 'react'
import { SYSTEM_PARAM_DEFINITIONS } from '../../../shared/settings/systemParams.ts'
import { Checkbox, type Message, Panel } from '../../ui/index.ts'
import { LogFolderPanel } from './LogFolderPanel.tsx'
import { Caption, Choice, SettingsPage } from './SettingsPage.tsx'
import { useSystemParams } from './useSystemParams.ts'

/**
 * Serves as the visible caption and as the checkbox's accessible name, so the two stay the same.
 */
const SAME_MAKER_AUDITOR = '允许制单人与审核人为同一人'

/**
 * Built from the shared definitions, so a word added there appears here as well. The stored word
 * is also its label.
 */
const VOUCHER_WORDS = SYSTEM_PARAM_DEFINITIONS.default_voucher_word.map((value) => ({ value, label: value }))

/**
 * The values are what is stored, the labels only what is shown. `as const` keeps the values
 * literal, so Choice passes exactly these on to `change`.
 */
const DATE_STRATEGIES = [
  { value: 'last_voucher_date', label: '继承当前期间上一张凭证日期' },
  { value: 'period_start', label: '固定取当前期间首日' },
] as const

const LIST_STATUSES = [
  { value: 'all', label: '全部' },
  { value: 'pending', label: '未审核' },
  { value: 'audited', label: '已审核' },
  { value: 'posted', label: '已记账' },
] as const

/** What holds for the whole agency: how vouchers start, and where the logs go. */
export function SystemParams() {
  const [message, setMessage] = useState<Message | null>(null)
  const { values, change, isSaving, save } = useSystemParams(setMessage)
  // The switch is stored as text, and only '1' means on. A plain truth test would not do, because
  // '0' is a non-empty string and would count as on.
  const allowsSameAuditor = values.allow_same_maker_auditor === '1'
  return (
    <SettingsPage title="系统参数设置" isSaving={isSaving} onSave={save} message={message}>
      <Panel>
        <div className="flex items-center justify-between gap-4 border-b border-line pb-4">
          <Caption title={SAME_MAKER_AUDITOR} help="仅影响系统自动生成的期末损益结转凭证。" />
          <Checkbox
            aria-label={SAME_MAKER_AUDITOR}
            checked={allowsSameAuditor}
            onCheckedChange={(isOn) => change({ allow_same_maker_auditor: isOn ? '1' : '0' })}
          >
            {allowsSameAuditor ? '已开启' : '已关闭'}
          </Checkbox>
        </div>
        <div className="mt-4 grid grid-cols-3 gap-3">
          <Choice
            title="默认凭证字"
            help="新建凭证时默认使用的凭证字。"
            value={values.default_voucher_word}
            options={VOUCHER_WORDS}
            onValueChange={(default_voucher_word) => change({ default_voucher_word })}
          />
          <Choice
            title="新建凭证日期策略"
            help="控制新建凭证时日期默认取值。"
            value={values.new_voucher_date_strategy}
            options={DATE_STRATEGIES}
            onValueChange={(new_voucher_date_strategy) => change({ new_voucher_date_strategy })}
          />
          <Choice
            title="凭证管理默认状态页"
            help="打开凭证管理时默认定位到的状态标签。"
            value={values.voucher_list_default_status}
            options={LIST_STATUSES}
            onValueChange={(voucher_list_default_status) => change({ voucher_list_default_status })}
          />
        </div>
      </Panel>
      <LogFolderPanel tell={setMessage} />
    </SettingsPage>
  )
}
