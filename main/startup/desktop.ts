import type { Platform } from '../../platform/platform.ts'

/** The desktop application: opens the books, answers the windows' requests and shows the main window. */
export async function startDesktop({ application }: Platform): Promise<void> {
  console.error('当前版本尚未提供窗口，请使用命令行：zelkacc --help')
  application.exit(10)
}
