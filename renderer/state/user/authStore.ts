import { create } from 'zustand'
import type { UserOutput } from '../../../shared/contracts/requests/auth.ts'

interface AuthStore {
  isLoggedIn: boolean
  user: UserOutput | null
  login(user: UserOutput): void
  logout(): void
}

/** The signed-in user. The session itself lives in the main process. */
export const useAuthStore = create<AuthStore>()((set) => ({
  isLoggedIn: false,
  user: null,
  login: (user) => set({ user, isLoggedIn: true }),
  logout: () => set({ user: null, isLoggedIn: false }),
}))
