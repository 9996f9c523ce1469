import type { AppWindow, WindowOptions } from '../../../platform/windows.ts'
import { findPlatform } from '../../runtime/platformAccess.ts'
import type { UserData } from '../../runtime/runtimeContext.ts'
import { createPrintLocalResource, getPrintPagesRoot } from '../pages/printLocalResource.ts'

export const OFF_SCREEN = { x: -10_000, y: -10_000, skipTaskbar: true }

/** A window with a generated page, whose file goes when the window closes. After a failure neither is left. */
export async function openPageWindow(
  runtime: UserData,
  options: WindowOptions,
  html: string,
  beforeLoading: (window: AppWindow, pageFilePath: string) => void = () => {},
): Promise<AppWindow> {
  const platform = await findPlatform()
  if (!platform) throw new Error('当前运行方式无法打开窗口，请通过桌面应用或 zelkacc 命令执行')
  const window = platform.windows.create(options)
  try {
    const page = createPrintLocalResource(getPrintPagesRoot(runtime), html)
    window.onceClosed(() => {
      try {
        page.dispose()
      } catch {
        // A virus scanner holds the file; the window's end must go on all the same.
      }
    })
    beforeLoading(window, page.filePath)
    await window.load({ file: page.filePath })
    return window
  } catch (error) {
    window.destroy()
    throw error
  }
}
