import { run } from './run.mjs'

/** Installs packages of a Debian-like system, as root. What apt-get says goes to standard error. */
export async function aptInstall(packages) {
  const aptGet = (...words) =>
    run('apt-get', ['-y', '-o', 'DPkg::Lock::Timeout=300', ...words], {
      stdio: ['ignore', 2, 2],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    })
  const names = packages.join(' ')
  console.error(`正在用 apt-get 安装 ${names}…`)
  await aptGet('-qq', 'update')
  if ((await aptGet('install', '--no-install-recommends', ...packages)) !== 0)
    throw new Error(`安装失败，请手动执行 apt-get install ${names} 后重试。`)
}
