/** Sets a subject off from those above it in the chart: two characters for each level below the top. */
export function SubjectIndent({ level }: { level: number }) {
  return level > 1 ? (
    <span aria-hidden className="shrink-0" style={{ width: `${(level - 1) * 2}ch` }} />
  ) : null
}
