import type { Session } from '../browser/browserPipe.ts'

/** What a page can ask the user for, in the browser's own words. */
const PERMISSIONS = [
  'background-fetch',
  'background-sync',
  'camera',
  'clipboard-read',
  'clipboard-write',
  'display-capture',
  'geolocation',
  'idle-detection',
  'keyboard-lock',
  'local-fonts',
  'microphone',
  'midi',
  'nfc',
  'notifications',
  'payment-handler',
  'persistent-storage',
  'pointer-lock',
  'screen-wake-lock',
  'speaker-selection',
  'storage-access',
  'window-management',
]

/** Answers every question and every check with a refusal, for all pages of the browser. */
export async function refusePermissions(root: Session): Promise<void> {
  const answers = PERMISSIONS.map((name) =>
    root.send('Browser.setPermission', { permission: { name }, setting: 'denied' }).catch(() => {
      // Browsers differ in what they know: what one doesn't know it doesn't grant.
    }),
  )
  await Promise.all(answers)
}
