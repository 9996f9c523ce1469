/** Says why a file or folder can't be used, for people. */
export function fileErrorText(error: unknown, name: string): string {
  // An error with the code ENOENT and the name a.xlsx gives 找不到文件夹或文件：a.xlsx; one without a listed
  // code gives 无法使用：a.xlsx.
  return `${findFileErrorReason(error) ?? '无法使用'}：${name}`
}

export function findFileErrorReason(error: unknown): string | undefined {
  const code = (error as NodeJS.ErrnoException | null)?.code
  // Object.hasOwn passes over inherited keys: a code such as "constructor" would otherwise yield a
  // function from the prototype instead of undefined.
  return code && Object.hasOwn(REASONS, code) ? REASONS[code] : undefined
}

const REASONS: Record<string, string> = {
  ENOENT: '找不到文件夹或文件',
  ENOTDIR: '不是文件夹',
  EISDIR: '是文件夹而不是文件',
  EACCES: '没有权限',
  EPERM: '没有权限',
  EEXIST: '同名文件或文件夹已存在',
  EROFS: '磁盘是只读的',
  ENOSPC: '磁盘空间不足',
  EDQUOT: '磁盘空间不足',
  ENAMETOOLONG: '名称太长',
  EBUSY: '正在被其他程序使用',
  EINVAL: '名称不可用',
  EIO: '读写磁盘出错',
  ENODEV: '磁盘或网络位置已断开',
  ENXIO: '磁盘或网络位置已断开',
  ENOTCONN: '磁盘或网络位置已断开',
  ESTALE: '磁盘或网络位置已断开',
}
