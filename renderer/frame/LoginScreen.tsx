/*
 * Asks for account and password and signs the user in through the bridge. Success is not handled
 * here by moving on: `signIn` puts the user into the auth store, and the app then draws the frame
 * in place of this screen. A failure comes back as text, is shown under the button and sends the
 * focus to the field to correct.
 */
import { LockKeyhole, UserRound } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { bridge } from '../state/requests/bridge.ts'
import { useAuthStore } from '../state/user/authStore.ts'
import { Button, Desk, Field, PasswordInput, TextInput } from '../ui/index.ts'

export function LoginScreen() {
  const wallpaperUrl = useLoginWallpaper()
  const account = useRef<HTMLInputElement>(null)
  const secret = useRef<HTMLInputElement>(null)
  const [username, setUsername] = useState('')
  const [password, setPassword] = useState('')
  const [error, setError] = useState('')
  const [isBusy, setBusy] = useState(false)

  useEffect(() => account.current?.focus(), [])

  async function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    // An empty password is let through to the login call; only an empty account stops here.
    if (isBusy || !username) return
    setError('')
    if (!bridge.isDesktop) {
      setError('浏览器预览模式不支持登录，请使用桌面客户端')
      return
    }
    setBusy(true)
    // `signIn` turns every failure into a text and does not throw, so the busy state is always
    // ended below.
    const failure = await signIn(username, password)
    setError(failure)
    setBusy(false)
    if (!failure) return
    // Whoever pressed Enter after the account, or mistyped the password, goes on with the password.
    const next = username.trim() ? secret.current : account.current
    // Selecting the text lets the next typing replace it. An account of blanks passes the check
    // above but trims to nothing, so the focus then returns to the account.
    next?.focus()
    next?.select()
  }

  return (
    <Desk wallpaperUrl={wallpaperUrl} className="flex items-center justify-center">
      <div className="absolute inset-0 -z-10 bg-desk-shade" />
      <form
        onSubmit={submit}
        className="flex w-[360px] flex-col rounded-dialog bg-sheet p-8 pb-6 shadow-dialog"
      >
        <h1 className="mb-5 text-center text-brand font-bold">Zelk Accounting</h1>
        <Field label="账号">
          <TextInput
            ref={account}
            icon={UserRound}
            large
            name="username"
            autoComplete="username"
            placeholder="请输入账号"
            required
            value={username}
            onValueChange={setUsername}
          />
        </Field>
        <Field label="密码" className="mt-3.5">
          <PasswordInput
            ref={secret}
            icon={LockKeyhole}
            large
            name="password"
            autoComplete="current-password"
            placeholder="请输入密码"
            value={password}
            onValueChange={setPassword}
          />
        </Field>
        <Button
          type="submit"
          kind="primary"
          large
          className="mt-4"
          busy={isBusy}
          busyText="登录中..."
          disabled={!username}
        >
          登录
        </Button>
        <p role="alert" className="mt-4 min-h-[18px] text-center text-note text-bad">
          {error}
        </p>
      </form>
    </Desk>
  )
}

/** Signs in; gives the text that tells why not, or the empty text. */
async function signIn(username: string, password: string): Promise<string> {
  // Storing the user is inside the `try` too, so an error thrown there also reads as a system
  // error.
  try {
    const reply = await bridge.api.auth.login(username, password)
    if (reply.success && reply.user) {
      useAuthStore.getState().login(reply.user)
      return ''
    }
    // A reply that claims success but brings no user ends here as well, with the general text.
    return (!reply.success && reply.error) || '登录失败'
  } catch {
    return '系统错误，请重试'
  }
}

/** The picture of whoever signed in last. */
function useLoginWallpaper(): string | null {
  const [url, setUrl] = useState<string | null>(null)
  useEffect(() => {
    if (!bridge.isDesktop) return
    // The answer may come after the screen has gone, for example after a quick sign-in, and is
    // then dropped. If the call fails, the url stays null and no message is shown.
    let isGone = false
    bridge.api.settings
      .loginWallpaper()
      .then((state) => !isGone && setUrl(state.wallpaperUrl))
      .catch(() => {})
    return () => {
      isGone = true
    }
  }, [])
  return url
}
