/*
 * Draws one checkbox for each entry of `PERMISSION_OPTIONS` and keeps no state of its own.
 */
import { Checkbox } from '../../ui/index.ts'
import { type Grants, hasRight, PERMISSION_OPTIONS, type Right } from './grants.ts'

interface PermissionChoiceProps {
  grants: Grants
  onToggle: (right: Right, isGranted: boolean) => void
  /** Stands before each name for screen readers. */
  prefix?: string
}

export function PermissionChoice({ grants, onToggle, prefix }: PermissionChoiceProps) {
  // A permission without an entry there, such as `unbookkeep`, gets no box. Without a prefix the
  // visible label names the box.
  return PERMISSION_OPTIONS.map(({ key, label }) => (
    <Checkbox
      key={key}
      aria-label={prefix && prefix + label}
      checked={hasRight(grants, key)}
      onCheckedChange={(isGranted) => onToggle(key, isGranted)}
    >
      {label}
    </Checkbox>
  ))
}
