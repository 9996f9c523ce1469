// In SQL these stand in the text, never as parameters: SQLite uses the partial index over the vouchers that are
// not deleted only where it can read that very condition.
export const UNAUDITED = 0
export const AUDITED = 1
export const POSTED = 2
export const DELETED = 3

export const STATUS_TEXT = {
  [UNAUDITED]: '未审核',
  [AUDITED]: '已审核',
  [POSTED]: '已记账',
  [DELETED]: '已删除',
}
