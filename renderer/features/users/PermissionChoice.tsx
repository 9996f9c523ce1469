import type { PermissionKey } from '../../../shared/contracts/permissions.ts'
import { Checkbox } from '../../ui/index.ts'
import { type Grants, PERMISSION_OPTIONS } from './grants.ts'

interface PermissionChoiceProps {
  permissions: Grants['permissions']
  onToggle: (key: PermissionKey) => void
  /** Stands before each name for screen readers. */
  prefix?: string
}

export function PermissionChoice({ permissions, onToggle, prefix }: PermissionChoiceProps) {
  return PERMISSION_OPTIONS.map(({ key, label }) => (
    <Checkbox
      key={key}
      aria-label={prefix && prefix + label}
      checked={permissions[key]}
      onCheckedChange={() => onToggle(key)}
    >
      {label}
    </Checkbox>
  ))
}
