/**
 * What a start has to do first. Plain data in and out, so that every case can be tested without a machine.
 */

/** @param {{ lockHash: string, installedHash: string | null, hasRuntime: boolean }} state */
export function needsInstall({ lockHash, installedHash, hasRuntime }) {
  return !hasRuntime || installedHash !== lockHash
}

/** @param {{ sourceMark: string, builtMark: string | null }} state */
export function needsBuild({ sourceMark, builtMark }) {
  return builtMark !== sourceMark
}

/**
 * @param {{ browser: string | null, platform: string, isRoot: boolean, hasApt: boolean }} machine
 * @returns {{ action: 'none' } | { action: 'apt' } | { action: 'stop', message: string }}
 */
export function planBrowser({ browser, platform, isRoot, hasApt }) {
  if (browser) return { action: 'none' }
  if (platform === 'linux' && hasApt && isRoot) return { action: 'apt' }
  const howTo =
    platform === 'win32'
      ? '请安装 Microsoft Edge 或 Google Chrome'
      : platform === 'darwin'
        ? '请安装 Google Chrome'
        : hasApt
          ? '请执行 sudo apt-get install chromium fonts-noto-cjk'
          : '请用系统的软件包管理器安装 Chromium 和中文字体'
  return {
    action: 'stop',
    message: `未找到 Chromium 系列浏览器，窗口无法打开：${howTo}，或用环境变量 ZELKACC_BROWSER 指定浏览器路径。`,
  }
}
