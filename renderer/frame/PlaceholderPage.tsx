import type { WorkspacePageProps } from '../state/workspace/tabs.ts'
import { EmptyState, Page, PageHead } from '../ui/index.ts'

/** Shown by a tab whose kind of page is unknown. */
export function PlaceholderPage({ title, componentType }: WorkspacePageProps) {
  return (
    <Page>
      <PageHead title={title} />
      <EmptyState className="flex-1">
        组件: {componentType}，该模块入口已接入，可在此基础上继续扩展业务逻辑
      </EmptyState>
    </Page>
  )
}
