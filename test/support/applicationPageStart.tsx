/*
 * Runs in the browser and passes every request of the application to `window.askMain`, which the
 * test process must have exposed before a request is made.
 */
import { scriptDesktop } from '../../renderer/state/requests/bridge.fake.ts'
import { useAuthStore } from '../../renderer/state/user/authStore.ts'
import { REQUEST_NAMES } from '../../shared/contracts/ipc.ts'
import type { UserOutput } from '../../shared/contracts/requests/auth.ts'

/** The page of `openApplicationPage`: the whole application, whose requests are answered outside the browser. */
const desktop = scriptDesktop(
  Object.fromEntries(
    REQUEST_NAMES.map((request) => [request, (...args: unknown[]) => window.askMain(request, args)]),
  ),
)

window.askToClose = desktop.askToClose

// The login comes first and the import is dynamic, so that the application finds its user when it
// starts.
window.startPage = async (user) => {
  useAuthStore.getState().login(user)
  await import('../../renderer/main.tsx')
}

declare global {
  interface Window {
    askMain: (request: string, args: unknown[]) => Promise<unknown>
    askToClose: (id: number | null) => void
    startPage: (user: UserOutput) => Promise<void>
  }
}
