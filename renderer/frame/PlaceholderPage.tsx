import { EmptyState, Page, PageHead } from '../ui/index.ts'

/** Stands in for a page that doesn't exist yet. */
export function PlaceholderPage({ title, componentType }: { title: string; componentType: string }) {
  return (
    <Page>
      <PageHead title={title} />
      <EmptyState
        className="flex-1"
        action={
          <p className="text-note">组件: {componentType}，该模块入口已接入，可在此基础上继续扩展业务逻辑</p>
        }
      >
        <span className="text-body text-ink">“{title}”功能尚未提供，将在后续版本中推出。</span>
      </EmptyState>
    </Page>
  )
}
