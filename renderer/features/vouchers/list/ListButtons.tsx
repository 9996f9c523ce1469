/*
 * Turns the status tab into its row of command buttons. A table gives the commands of each tab, a
 * filter removes what the user may not see, and describeButton decides label, look and whether the
 * button can be pressed. Clicks only report the command to the parent, which also says which ones
 * are running.
 */
import { Button, type ButtonKind } from '../../../ui/index.ts'
import type { ListCommand } from './listState.ts'
import type { StatusTab } from './statusTabs.ts'

export interface ListButtonsProps {
  tab: StatusTab
  isAdmin: boolean
  isClosedPeriod: boolean
  canOperate: boolean
  selectedCount: number
  /**
   * A list, since more than one command can show as busy at once.
   */
  running: readonly ListCommand[]
  onRun: (command: ListCommand) => void
}

/**
 * The order here is the order on screen. The Record type demands an entry for every status tab.
 */
const COMMANDS_OF_TAB: Record<StatusTab, readonly ListCommand[]> = {
  all: [
    'refresh',
    'edit',
    'swap',
    'renumber',
    'print',
    'unbookkeep',
    'audit',
    'bookkeep',
    'unaudit',
    'delete',
  ],
  pending: ['print', 'audit'],
  audited: ['print', 'bookkeep', 'unaudit'],
  posted: ['print', 'unbookkeep'],
  deleted: ['restoreDelete', 'purgeDelete'],
}

/** What can be done with the vouchers on show. */
export function ListButtons(props: ListButtonsProps) {
  // Without admin rights the posted tab is left with print alone.
  return COMMANDS_OF_TAB[props.tab]
    .filter((command) => command !== 'unbookkeep' || props.isAdmin)
    .map((command) => {
      const { label, kind, title, disabled } = describeButton(command, props)
      return (
        <Button
          key={command}
          kind={kind}
          title={title}
          disabled={disabled}
          busy={props.running.includes(command)}
          onClick={() => props.onRun(command)}
        >
          {label}
        </Button>
      )
    })
}

interface ButtonLook {
  label: string
  kind?: ButtonKind
  title?: string
  disabled?: boolean
}

function describeButton(
  command: ListCommand,
  { tab, isClosedPeriod, canOperate, selectedCount }: ListButtonsProps,
): ButtonLook {
  // There is no default case, so under strict null checks a new command without a look fails to
  // compile.
  switch (command) {
    case 'refresh':
      return { label: '刷新' }
    case 'edit':
      return {
        label: '修改',
        title: isClosedPeriod ? '当前期间已结账，如需编辑请先反结账' : '修改选中凭证',
        disabled: isClosedPeriod,
      }
    case 'swap':
      // A swap needs a pair: one or three ticked vouchers leave the button disabled.
      return { label: '交换位置', disabled: !canOperate || selectedCount !== 2 }
    case 'renumber':
      return {
        label: '整理凭证号',
        title: isClosedPeriod ? '当前期间已结账，如需整理请先反结账' : '按当前期间顺序整理凭证号',
        disabled: !canOperate || isClosedPeriod,
      }
    case 'print':
      return { label: '打印预览' }
    case 'audit':
      // Stands out only on the pending tab, where it is the next step; among all vouchers it is
      // plain.
      return { label: '审核', kind: tab === 'pending' ? 'primary' : 'plain' }
    case 'bookkeep':
      return { label: '记账', kind: tab === 'audited' ? 'primary' : 'plain' }
    case 'unaudit':
      return { label: '反审核' }
    case 'unbookkeep':
      return { label: '管理员紧急逆转', kind: 'dangerPlain' }
    case 'delete':
      return { label: '删除', kind: 'dangerPlain' }
    case 'restoreDelete':
      return { label: '撤回删除' }
    case 'purgeDelete':
      return { label: '彻底删除', kind: 'dangerPlain', title: '彻底删除后无法恢复' }
  }
}
