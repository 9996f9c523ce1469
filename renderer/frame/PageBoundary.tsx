import { Component, type ReactNode } from 'react'
import { Button, Notice, Page } from '../ui/index.ts'

/** Keeps the fault of one page from taking the other tabs, and what is typed in them, along. */
export class PageBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return (
      <Page>
        <Notice
          tone="bad"
          className="self-start"
          action={<Button onClick={() => this.setState({ hasFailed: false })}>重新打开</Button>}
        >
          此页面出现错误，其他标签不受影响。
        </Notice>
      </Page>
    )
  }
}
