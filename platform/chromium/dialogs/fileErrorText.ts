/** Says why a file or folder can't be used, for people. */
export function fileErrorText(error: unknown, name: string): string {
  const code = (error as NodeJS.ErrnoException).code ?? ''
  return `${REASONS[code] ?? '无法使用'}：${name}`
}

const REASONS: Record<string, string> = {
  ENOENT: '找不到文件夹或文件',
  ENOTDIR: '不是文件夹',
  EACCES: '没有权限',
  EPERM: '没有权限',
  EEXIST: '同名文件或文件夹已存在',
  EROFS: '磁盘是只读的',
  ENOSPC: '磁盘空间不足',
  ENAMETOOLONG: '名称太长',
  EBUSY: '正在被其他程序使用',
  EINVAL: '名称不可用',
}
