/*
 * Draws a row of buttons, each of which opens a page as a tab. The list here gives only the id,
 * the mark and the description; title and tab come from the preset found under that id. A missing
 * permission is passed down as a text of refusal, which both disables the button and takes the
 * place of its description.
 */
import { ArrowUpRight } from 'lucide-react'
import { useAuthStore } from '../../state/user/authStore.ts'
import { getHomeTabPreset, hasPermissionAccess } from '../../state/workspace/modules.ts'
import { useUIStore } from '../../state/workspace/uiStore.ts'

/**
 * An id must be known to getHomeTabPreset, or its button is not drawn. The grid has four columns,
 * so a fifth entry would begin a second row.
 */
const SHORTCUTS = [
  { id: 'voucher-entry', mark: '录', description: '记录本期经济业务' },
  { id: 'voucher-query', mark: '查', description: '查找已保存的凭证' },
  { id: 'subject-balance', mark: '账', description: '查看科目发生额与余额' },
  { id: 'report-query', mark: '表', description: '查看已生成的财务报表' },
]

/** The ways into the daily work. */
export function Shortcuts() {
  // Selecting the answer rather than the user means a new draw only when the permission itself
  // changes. Only 'voucher-entry' is held back by it; the other buttons stay enabled whatever the
  // user may do.
  const canEnterVouchers = useAuthStore(({ user }) => hasPermissionAccess(user, 'voucher_entry'))
  return (
    <section aria-label="快捷入口" className="shrink-0">
      <h3 className="mb-3 font-semibold">快捷入口</h3>
      <div className="grid grid-cols-4 gap-2 wide:gap-3">
        {SHORTCUTS.map(({ id, mark, description }) => (
          <Shortcut
            key={id}
            id={id}
            mark={mark}
            description={description}
            refusal={id === 'voucher-entry' && !canEnterVouchers ? '无凭证录入权限' : undefined}
          />
        ))}
      </div>
    </section>
  )
}

interface ShortcutProps {
  /** The id of the page that the shortcut opens. */
  id: string
  mark: string
  description: string
  /** Why the user may not go there. */
  refusal?: string
}

/**
 * Whether refusal is given decides, not whether it holds text: an empty string would disable the
 * button too, and show a blank description.
 */
function Shortcut({ id, mark, description, refusal }: ShortcutProps) {
  const openTab = useUIStore((state) => state.openTab)
  const preset = getHomeTabPreset(id)
  // This must stay below the useUIStore call, since React needs the same hooks to run on every
  // draw.
  if (!preset) return null
  return (
    <button
      type="button"
      aria-label={preset.title}
      title={refusal ?? preset.title}
      disabled={refusal !== undefined}
      onClick={() => openTab(preset)}
      className={
        'group flex h-16 min-w-0 items-center gap-2.5 rounded-panel border border-edge bg-sheet px-2.5 text-left ' +
        'transition-colors hover:bg-hover focus-ring active:bg-picked disabled:border-line disabled:bg-ground ' +
        'disabled:text-faint wide:gap-3 wide:px-3.5'
      }
    >
      <span className="flex size-9 shrink-0 items-center justify-center rounded-control bg-accent-weak text-[16px] font-semibold text-accent group-disabled:bg-line group-disabled:text-faint">
        {mark}
      </span>
      <span className="min-w-0 flex-1">
        <span className="block font-semibold">{preset.title}</span>
        <span className="block truncate text-note text-muted group-disabled:text-faint">
          {refusal ?? description}
        </span>
      </span>
      <ArrowUpRight size={14} className="shrink-0 text-faint max-wide:hidden" aria-hidden />
    </button>
  )
}
