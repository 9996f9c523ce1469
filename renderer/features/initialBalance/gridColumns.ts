/** Code, name, direction and the two amounts. The head, the lines and the totals share them. */
export const GRID_COLUMNS =
  'grid grid-cols-[120px_minmax(0,1fr)_64px_220px_220px] wide:grid-cols-[140px_minmax(0,1fr)_72px_220px_220px]'
