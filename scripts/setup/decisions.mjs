/**
 * What a start has to do first. Plain data in and out, so that every case can be tested without a machine.
 *
 * @typedef {{ action: 'none' } | { action: 'apt' } | { action: 'stop', message: string }} Plan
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
 * Whether the shipped Node.js starts on this machine; small systems lack one library that it needs.
 *
 * @param {{ startError: string | null, isRoot: boolean, hasApt: boolean }} machine
 * @returns {Plan}
 */
export function planRuntime({ startError, isRoot, hasApt }) {
  if (startError === null) return { action: 'none' }
  const start = '应用自带的 Node.js 无法启动'
  if (!startError.includes('libatomic.so')) return { action: 'stop', message: `${start}：${startError}` }
  if (hasApt && isRoot) return { action: 'apt' }
  const howTo = hasApt ? '请执行 sudo apt-get install libatomic1' : '请用系统的软件包管理器安装 libatomic'
  return { action: 'stop', message: `${start}，缺少系统库 libatomic：${howTo}，然后重试。` }
}

/** Without the second one the browser's own menus are English. */
export const BROWSER_PACKAGES = ['chromium', 'chromium-l10n', 'fonts-noto-cjk']

/**
 * @param {{ browser: string | undefined, chosen: string | undefined, platform: string, isRoot: boolean, hasApt: boolean }} machine
 *   `chosen` is what the user has set in ZELKACC_BROWSER
 * @returns {Plan}
 */
export function planBrowser({ browser, chosen, platform, isRoot, hasApt }) {
  if (browser) return { action: 'none' }
  if (chosen)
    return { action: 'stop', message: `环境变量 ZELKACC_BROWSER 指定的浏览器不存在或不能执行：${chosen}` }
  if (platform === 'linux' && hasApt && isRoot) return { action: 'apt' }
  const howTo =
    platform === 'win32'
      ? '请安装 Microsoft Edge 或 Google Chrome'
      : platform === 'darwin'
        ? '请安装 Google Chrome'
        : hasApt
          ? `请执行 sudo apt-get install ${BROWSER_PACKAGES.join(' ')}`
          : '请用系统的软件包管理器安装 Chromium 和中文字体'
  return {
    action: 'stop',
    message: `未找到 Chromium 系列浏览器，窗口无法打开：${howTo}，或用环境变量 ZELKACC_BROWSER 指定浏览器路径。`,
  }
}

/**
 * Only the tests need poppler: they read what stands on each sheet of a PDF.
 *
 * @param {{ isInstalled: boolean, platform: string, isRoot: boolean, hasApt: boolean }} machine
 * @returns {Plan}
 */
export function planPdfTools({ isInstalled, platform, isRoot, hasApt }) {
  if (isInstalled) return { action: 'none' }
  if (platform === 'linux' && hasApt && isRoot) return { action: 'apt' }
  const howTo = hasApt
    ? '请执行 sudo apt-get install poppler-utils'
    : platform === 'darwin'
      ? '请执行 brew install poppler'
      : '请安装 poppler 并把它加入 PATH'
  return { action: 'stop', message: `测试需要用 pdftotext 读取 PDF：${howTo}，然后重试。` }
}

const NETWORK_ERROR =
  /\b(EAI_AGAIN|ENOTFOUND|ECONNREFUSED|ECONNRESET|ETIMEDOUT|ENETUNREACH|EHOSTUNREACH|ERR_SOCKET_TIMEOUT|EIDLETIMEOUT)\b/

/** One sentence where the network is at fault; for everything else npm's own words say more than ours. */
export function explainInstallFailure(npmOutput) {
  const networkError = NETWORK_ERROR.exec(npmOutput)?.[0]
  if (networkError) return `依赖安装失败：无法连接 npm 软件源（${networkError}）。请检查网络后重试。`
  return `${npmOutput.trim()}\n依赖安装失败，原因见上文。`
}
