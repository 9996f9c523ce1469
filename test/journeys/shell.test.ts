/*
 * Drives the installed command line as a shell that reads its commands from a pipe. The first test
 * prepares books with single commands, feeds the shell a whole script at once, then cuts the
 * output at its prompts to match each answer with its row of the script. The second checks that
 * the shell can end by command while its input is still open.
 */
import { once } from 'node:events'
import { expect, test } from 'vitest'
import { ADMIN_PASSWORD } from '../support/desktop.ts'
import { openInstalledCli } from '../support/installedCli.ts'

test('a script piped into the installed shell', () => {
  const cli = openInstalledCli()
  cli.signIn()
  cli.run('ledger create', { name: '甲公司', standardType: 'enterprise', startPeriod: '2024-02' })
  cli.run('auth create-user', { username: 'li', realName: '李华', password: ADMIN_PASSWORD, permissions: {} })
  const entries = [
    { summary: '赊销', subjectCode: '1122', debitAmount: '12.50' },
    { summary: '赊销', subjectCode: '6001', creditAmount: '12.50' },
  ]
  cli.run('voucher save', { ledgerId: 1, voucherDate: '2024-02-29', entries })
  cli.run('report generate', { ledgerId: 1, reportType: 'balance_sheet', month: '2024-02' })
  // The second statement runs into March. The shell later works in 2024-02, so its report list
  // must leave this one out and show the other two.
  for (const [reportType, endPeriod] of [
    ['income_statement', '2024-02'],
    ['cashflow_statement', '2024-03'],
  ])
    cli.run('report generate', { ledgerId: 1, reportType, startPeriod: '2024-02', endPeriod })

  // A row may hold several lines, because login and period choice ask further questions without
  // printing a new prompt. The empty line after "1" leaves the period to the shell, which settles
  // on 2024-02.
  const script: [lines: string[], answer: string, status?: string][] = [
    [['退出登录'], '', '账号：未登录 | 账套：未选择 | 会计期间：未选择'],
    [['选择账套'], '"code": "UNAUTHORIZED"'],
    [['登录', 'admin', ADMIN_PASSWORD], '用户名: 密码: {', '账号：admin | 账套：未选择'],
    [['选择期间', '1', ''], '已选择当前期间：2024-02', '账号：admin | 账套：甲公司 | 会计期间：2024-02'],
    [['凭证列表'], '"voucher_date": "2024-02-29"'],
    [['科目余额表 --includeUnpostedVouchers true'], '"ending_debit_amount": 1250'],
    [['报表列表'], '"period": "2024.02-2024.02"'],
    [['乱写'], '命令格式错误，至少需要 <domain> <action>'],
    [['mode json'], '输出模式已切换为 json'],
    [['登录', 'li', ADMIN_PASSWORD], '"status": "success"', '账号：li | 账套：未选择 | 会计期间：未选择'],
    [['退出登录'], '"status": "success"', '账号：未登录 | 账套：未选择 | 会计期间：未选择'],
  ]
  const { status, stdout, stderr } = cli.start([], script.flatMap(([lines]) => lines).join('\n'))

  expect([status, stderr]).toEqual([0, ''])
  // What comes before the first prompt is the greeting, and the piece after prompt n answers row
  // n. The eleven rows are followed by one more prompt with nothing behind it, hence the single
  // empty piece checked at the end.
  const [greeting, ...answers] = stdout.split('zelkacc>')
  expect(greeting).toBe('账号：admin | 账套：未选择 | 会计期间：未选择\n')
  for (const [at, [, answer, statusLine = '']] of script.entries()) {
    expect(answers[at]).toContain(answer)
    // A row without a status line falls back to the empty text, which any answer contains.
    expect(answers[at]).toContain(statusLine)
  }
  const listedTypes = [...stdout.matchAll(/"report_type": "(\w+)"/g)].map(([, type]) => type)
  expect(listedTypes.sort()).toEqual(['balance_sheet', 'income_statement'])
  expect(answers.slice(script.length)).toEqual([''])
}, 120_000)

test('`exit` ends the shell while its pipe is still open', async () => {
  const shell = openInstalledCli().startInBackground([])
  // The input is written but not ended, so the exit must come from the command itself. The line
  // queued behind it must not keep the shell alive.
  shell.stdin.write('exit\n帮助\n')
  expect(await once(shell, 'exit')).toEqual([0, null])
}, 60_000)
