import type { TemplateChange } from './subjectTemplateDraft.ts'

/** What a save would change. It keeps its height, so that the rows below stay where they are. */
export function ChangeList({ changes }: { changes: readonly TemplateChange[] }) {
  return (
    <section className="flex min-w-0 flex-1 flex-col rounded-panel border border-line py-2.5">
      <header className="px-3">
        <h3 className="font-semibold">手动维护记录</h3>
        <p className="text-note text-muted">这里显示当前待保存的新增、修改、删除记录。</p>
      </header>
      <ul className="min-h-0 flex-1 overflow-y-auto px-3">
        {changes.length === 0 && <li className="pt-1 text-faint">当前没有待保存的维护记录。</li>}
        {changes.map((change, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two rows may share a code
          <li key={index} className="flex items-baseline gap-3 py-0.5">
            <p>
              {change.code} {change.name}
            </p>
            <p className="text-note text-muted">{describe(change)}</p>
          </li>
        ))}
      </ul>
    </section>
  )
}

function describe({ kind, fields }: TemplateChange): string {
  if (kind === 'create') return '新增科目'
  return kind === 'delete' ? '删除科目' : `修改字段：${fields.join('、')}`
}
