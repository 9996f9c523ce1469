export interface CloseForm {
  kind: 'leave' | 'edits' | 'discard'
  title: string
  description: string
  back: string
  /** Absent while an edit is being saved. */
  onward?: string
}

/** What the close confirmation says, by what would be lost. */
export function describeClose(edits: { saving?: boolean }[], isDiscarding: boolean): CloseForm {
  const count = edits.length
  const form = describeSettled(count, isDiscarding)
  if (!edits.some((edit) => edit.saving)) return form
  return {
    kind: form.kind,
    title: '正在保存',
    description: '请等待保存完成，再关闭软件。',
    back: form.back,
  }
}

function describeSettled(count: number, isDiscarding: boolean): CloseForm {
  if (count === 0) {
    return {
      kind: 'leave',
      title: '关闭 Zelk Accounting？',
      description: '当前没有未保存的修改。',
      back: '取消',
      onward: '确认关闭',
    }
  }
  if (isDiscarding) {
    return {
      kind: 'discard',
      title: '确认放弃这些修改？',
      description: `关闭后将丢失 ${count} 项未保存的修改，且无法恢复。`,
      back: '返回',
      onward: '确认放弃并关闭',
    }
  }
  return {
    kind: 'edits',
    title: `还有 ${count} 项内容未保存`,
    description: '请返回相应页面保存。直接关闭会丢失这些修改。',
    back: '取消关闭',
    onward: '放弃修改并关闭',
  }
}

/** Where an unsaved edit is found: the place of its tab, and the tab's title unless the label already holds it. */
export function describePlace(label: string, position: number, tabTitle: string): string {
  const place = `第 ${position} 个标签`
  return label.includes(tabTitle) ? place : `${place} · ${tabTitle}`
}
