import { Page, PageHead } from '../ui/index.ts'

/** Stands in for a page that doesn't exist yet. */
export function PlaceholderPage({ title, componentType }: { title: string; componentType: string }) {
  return (
    <Page>
      <PageHead title={title} />
      <p className="text-muted">组件: {componentType}，该模块入口已接入，可在此基础上继续扩展业务逻辑</p>
    </Page>
  )
}
