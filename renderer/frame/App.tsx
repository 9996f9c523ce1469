/*
 * Chooses between login and frame by the user in the auth store. The close question and the
 * message boxes stand beside that choice, so they are there in both cases.
 */
import { useRef } from 'react'
import { useAuthStore } from '../state/user/authStore.ts'
import { MessageBoxes } from '../ui/index.ts'
import { CloseConfirmation } from './CloseConfirmation.tsx'
import { LoginScreen } from './LoginScreen.tsx'
import { MainLayout } from './MainLayout.tsx'

/** The whole page: the login until somebody has signed in, then the frame in which all screens live. */
export function App() {
  const main = useRef<HTMLElement>(null)
  // The user's id is the key of the layout: a different user gets a newly mounted frame without
  // the local state of the one before.
  const user = useAuthStore((state) => state.user)
  return (
    <>
      <button
        type="button"
        onClick={() => main.current?.focus()}
        className="fixed top-2 left-2 z-70 -translate-y-16 rounded-control border border-accent bg-sheet px-3 py-1.5 text-accent focus:translate-y-0"
      >
        跳转到主内容
      </button>
      <main id="app-main" ref={main} tabIndex={-1} className="h-full outline-none">
        {user ? <MainLayout key={user.id} user={user} /> : <LoginScreen />}
      </main>
      <CloseConfirmation />
      <MessageBoxes />
    </>
  )
}
