/*
 * Mounts a page that shows the interface's controls side by side in their various states, filled
 * with made-up data. Gallery holds the values of the controls that can be changed and hands each
 * its value and setter, while samples with fixed props stay as they are. Buttons and menus that
 * act only show a message, ask a question or open the sample dialog. LongTable keeps its own state
 * and draws its rows from a list built once when the module loads. MessageBoxes is mounted beside
 * the gallery, not inside it.
 */
import { Printer, RotateCw, Search } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { keepCompositionKeys } from './composition.ts'
import { MessageBoxes } from './dialogs/messageBoxes.tsx'
import {
  Amount,
  amountColumn,
  askQuestion,
  Badge,
  Button,
  bad,
  Cell,
  Checkbox,
  type Column,
  DataTable,
  DateField,
  DialogPanel,
  EmptyState,
  Field,
  good,
  HeadCell,
  MenuButton,
  MessageLine,
  MonthField,
  Notice,
  PasswordInput,
  Root,
  Row,
  Select,
  showMessage,
  Table,
  TabStrip,
  TextInput,
} from './index.ts'

/**
 * Offered twice, by the Select among the fields and by the one in the dialog.
 */
const STANDARDS = [
  { value: 'enterprise', label: '企业会计准则（CAS）' },
  { value: 'npo', label: '民间非营利组织会计制度' },
]

/**
 * A list long enough to try the Select with many options. Values run from 1001 to 3000 and the
 * three names take turns: index 499 gives "1500 银行存款", the one chosen at the start.
 */
const SUBJECTS = Array.from({ length: 2000 }, (_, index) => ({
  value: String(1001 + index),
  label: `${1001 + index} ${['应收账款', '银行存款', '管理费用'][index % 3]}`,
}))

/**
 * Amounts are whole cents, so 820000 stands for 8,200.00. The third row is a part of the second
 * and must not be added again: 820000 + 128640055 = 129460055, the 1,294,600.55 written out by
 * hand in the total rows. Change a figure here and those texts have to be changed too.
 */
const BALANCES = [
  { code: '1001', name: '库存现金', debit: 820000, credit: 0 },
  { code: '1002', name: '银行存款', debit: 128640055, credit: 0 },
  { code: '100201', name: '　工商银行', debit: 98640055, credit: 0 },
]

/**
 * A titled section whose samples flow onto further lines when the width runs out.
 */
function Group({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h2 className="mb-2 text-note text-muted">{title}</h2>
      <div className="flex flex-wrap items-center gap-2.5">{children}</div>
    </section>
  )
}

function Gallery() {
  // Shared with the dialog: a choice made there also shows in the field on the page.
  const [standard, setStandard] = useState('enterprise')
  // Has to be the value of one of the SUBJECTS for its label to be found; these are strings, not
  // numbers.
  const [subject, setSubject] = useState('1500')
  // Drives both the month field on the page and the one in the dialog, so an edit in either shows
  // in both.
  const [month, setMonth] = useState('2026-03')
  const [date, setDate] = useState('2026-03-18')
  // The strip's content is just this value, which makes it visible that a switch of tabs has
  // arrived.
  const [tab, setTab] = useState('a')
  // Set by the button that opens the dialog, by its cancel button and by Root through
  // onOpenChange. The confirming button leaves it alone, so its message appears while the dialog
  // is still open.
  const [isOpen, setOpen] = useState(false)
  // Two checkboxes share this, the bare one and the one with a text, and so they change together.
  // The "off" and "mixed" samples have fixed values and no handler.
  const [checked, setChecked] = useState(true)
  return (
    <main className="flex h-full flex-col gap-5 overflow-auto bg-sheet p-8">
      <Group title="Buttons">
        <Button kind="primary">查询</Button>
        <Button>导出 Excel</Button>
        <Button kind="quiet">我的偏好</Button>
        <Button kind="danger">确认删除</Button>
        <Button kind="dangerPlain">清空</Button>
        <Button disabled>打印</Button>
        <Button kind="balanced">保存</Button>
        <Button id="focused">取消</Button>
        <Button busy busyText="保存中…">
          保存
        </Button>
        <Button icon={Printer}>打印</Button>
        <Button kind="primary" icon={Search}>
          查询
        </Button>
        <MenuButton items={[{ label: '导出 PDF', onSelect: () => showMessage('导出完成') }]}>更多</MenuButton>
      </Group>
      <Group title="Fields">
        <TextInput className="w-[150px]" placeholder="请输入账号" />
        <TextInput className="w-[150px]" defaultValue="100201" />
        <TextInput className="w-[150px]" defaultValue="2025-02-30" invalid />
        <TextInput className="w-[150px]" placeholder="只读" disabled />
        <Select className="w-[184px]" value={standard} options={STANDARDS} onValueChange={setStandard} />
        <Select
          aria-label="科目"
          className="w-[184px]"
          value={subject}
          options={SUBJECTS}
          onValueChange={setSubject}
        />
        <Checkbox aria-label="off" checked={false} />
        <Checkbox aria-label="on" checked={checked} onCheckedChange={setChecked} />
        <Checkbox aria-label="mixed" checked={false} mixed />
        <Checkbox checked={checked} onCheckedChange={setChecked}>
          未记账凭证
        </Checkbox>
        <MonthField aria-label="会计期间" value={month} onValueChange={setMonth} />
        <DateField aria-label="日期" value={date} onValueChange={setDate} />
        <PasswordInput className="w-[150px]" placeholder="请输入密码" />
      </Group>
      <Group title="Badges">
        <Badge>未审核</Badge>
        <Badge tone="good">已记账</Badge>
        <Badge tone="current">当前账期</Badge>
        <Badge tone="bad">已删除</Badge>
        <Badge tone="waiting">待审核</Badge>
      </Group>
      <Group title="Messages">
        <MessageLine message={good('凭证已保存（记-0097）')} />
        <MessageLine message={bad('借贷不平衡，差额 13,000.00')} />
        <Notice tone="waiting">当前会计期间（2026-02）已结账</Notice>
        <Notice tone="bad" action={<Button icon={RotateCw}>重试</Button>}>
          加载账套概览失败
        </Notice>
      </Group>
      <Group title="Table, dialogs, tabs">
        <Table className="w-[760px]">
          <thead>
            <tr>
              <HeadCell>科目编码</HeadCell>
              <HeadCell>科目名称</HeadCell>
              <HeadCell align="right">借方</HeadCell>
              <HeadCell align="right">贷方</HeadCell>
            </tr>
          </thead>
          <tbody>
            {BALANCES.map((row, index) => (
              <Row key={row.code} picked={index === 1}>
                <Cell className="text-muted">{row.code}</Cell>
                <Cell>{row.name}</Cell>
                <Cell align="right">
                  <Amount cents={row.debit} />
                </Cell>
                <Cell align="right">
                  <Amount cents={row.credit} />
                </Cell>
              </Row>
            ))}
            <Row tone="subtotal">
              <Cell />
              <Cell>资产合计</Cell>
              <Cell align="right">1,294,600.55</Cell>
              <Cell align="right">
                <Amount cents={0} />
              </Cell>
            </Row>
            <Row tone="total">
              <Cell />
              <Cell>借贷总计</Cell>
              <Cell align="right">1,294,600.55</Cell>
              <Cell align="right">1,294,600.55</Cell>
            </Row>
          </tbody>
        </Table>
        <div className="h-[190px] w-[300px] rounded-panel border border-edge">
          <EmptyState className="h-full" />
        </div>
        <Button onClick={() => setOpen(true)}>新建账套</Button>
        <Button
          onClick={() => askQuestion('删除后数据不可恢复！', { danger: true, confirmText: '确认删除' })}
        >
          提问
        </Button>
        <Root open={isOpen} onOpenChange={setOpen}>
          <DialogPanel
            title="新建账套"
            footer={
              <>
                <Button onClick={() => setOpen(false)}>取消</Button>
                <Button kind="primary" onClick={() => showMessage('账套名称不能为空')}>
                  确认创建
                </Button>
              </>
            }
          >
            <Field label="账套名称">
              <TextInput placeholder="例如：示例科技有限公司" />
            </Field>
            <Field label="启用年月 (YYYY-MM)">
              <MonthField className="w-full" value={month} onValueChange={setMonth} />
            </Field>
            <Field label="准则模板">
              <Select value={standard} options={STANDARDS} onValueChange={setStandard} />
            </Field>
          </DialogPanel>
        </Root>
        <TabStrip
          aria-label="视图"
          value={tab}
          onValueChange={setTab}
          tabs={[
            { value: 'a', title: '账套备份' },
            { value: 'b', title: '电子档案' },
          ]}
        >
          {tab}
        </TabStrip>
      </Group>
      <LongTable />
    </main>
  )
}

interface Line {
  /**
   * Serves as the row's key, so it must be unique; here it equals the line's place in the list.
   */
  id: number
  summary: string
  /**
   * Whole cents, shown in the debit column; the credit column is given 0 for every line.
   */
  cents: number
}

/**
 * Built once outside the component, so rendering again neither repeats the work nor hands the
 * table a new array. Amounts repeat every seven lines: id 3 has 3 × 12345 = 37035 cents, or
 * 370.35, and id 7 is back at 0.
 */
const LINES: Line[] = Array.from({ length: 200_000 }, (_, id) => ({
  id,
  summary: `收到货款 ${id}`,
  cents: (id % 7) * 12345,
}))

/**
 * Kept outside the component so that the table gets the same column objects at each render. The
 * summary column is the one defined here without a width, and it also supplies its full text.
 */
const LINE_COLUMNS: Column<Line>[] = [
  { key: 'id', title: '序号', width: 90, render: (line) => line.id },
  { key: 'summary', title: '摘要', render: (line) => line.summary, fullText: (line) => line.summary },
  amountColumn('debit', '借方', (line) => line.cents),
  amountColumn('credit', '贷方', () => 0),
]

/**
 * Its state is kept apart from Gallery's, so picking a line doesn't render the whole page again.
 * Lines whose id ends in 9 get the subtotal tone, which spreads that look through the list.
 */
function LongTable() {
  // Holds a line's id, the same value that rowKey returns, and not a position on the screen. The
  // line with id 3 starts out picked.
  const [picked, setPicked] = useState<number | null>(3)
  return (
    <DataTable
      aria-label="序时账"
      className="h-[300px] flex-none"
      columns={LINE_COLUMNS}
      rows={LINES}
      rowKey={(line) => line.id}
      rowTone={(line) => (line.id % 10 === 9 ? 'subtotal' : 'plain')}
      pickedKey={picked}
      onPick={(line) => setPicked(line.id)}
      onOpen={(line) => showMessage(`打开 ${line.id}`)}
      rowMenu={(line) => [
        { label: '查询明细账', onSelect: () => showMessage(`明细账 ${line.id}`) },
        { label: '查询总账', disabled: true, onSelect: () => {} },
      ]}
    />
  )
}

// Called before the first render, so it is in place by the time any field exists.
keepCompositionKeys(window)
// The page must contain an element with the id "root"; the exclamation mark only quiets the type
// check, and createRoot throws when it is given null.
createRoot(document.getElementById('root')!).render(
  <>
    <Gallery />
    <MessageBoxes />
  </>,
)
