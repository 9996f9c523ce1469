/*
 * Builds the workbook that users fill in for an import: instructions, an entry sheet with
 * drop-down lists, a hidden sheet holding the options, and examples. Sheet name, columns and first
 * entry row come from the constants that the reader uses too, so both sides agree on the layout.
 * listDropDowns supplies both the lists on the entry sheet and the cells they point to. The
 * workbook is finished in memory before it is written to disk.
 */
import type { Workbook } from '@cj-tech-master/excelts'
import { CATEGORY_OPTIONS, type StandardType } from '../../../shared/accountingStandards.ts'
import { formatCarryForwardTargetOption } from '../../../shared/subjects/subjectTemplateRules.ts'
import { writeUserFile } from '../../files/userFile.ts'
import type { UserData } from '../../runtime/runtimeContext.ts'
import {
  FIRST_ENTRY_ROW,
  IMPORT_TEMPLATE_NAME_BY_STANDARD,
  TEMPLATE_COLUMNS,
  TEMPLATE_SHEET_NAME,
} from './importWorkbook.ts'
import { getCarryForwardTargetReferences } from './subjectReferences.ts'

const OPTION_SHEET_NAME = '选项数据'
/**
 * Same order as the columns; the example rows below must follow it cell by cell.
 */
const HEADERS = TEMPLATE_COLUMNS.map((column) => column.header)

/** The drop-down lists end here; rows below are read all the same. */
const LAST_LISTED_ROW = 200

/** Rows as a user would fill them in. */
const TEMPLATE_EXAMPLES: Record<StandardType, (string | null)[][]> = {
  enterprise: [
    ['1991', '医疗专项设备', '资产类', '借', '否', '是', null, '示例：医院可按设备管理需要扩展'],
    ['2991', '应付医护绩效', '负债类', '贷', '否', '是', null, '示例：医疗服务企业个性化负债科目'],
    ['6991', '专科项目成本', '损益类', '借', '否', '是', '4103 本年利润', '示例：损益类需指定结转到本年利润'],
  ],
  npo: [
    ['1911', '专项救助物资', '资产类', '借', '否', '是', null, '示例：慈善组织专项物资管理'],
    [
      '4911',
      '专项筹款收入',
      '收入类',
      '贷',
      '否',
      '是',
      '3102 限定性净资产',
      '示例：限定性收入可结转至限定性净资产',
    ],
    [
      '5911',
      '专项项目支出',
      '费用类',
      '借',
      '否',
      '是',
      '3102 限定性净资产',
      '示例：费用类需指定净资产结转目标',
    ],
  ],
}

/** Writes the workbook in which an administrator fills in subjects, and answers its path. */
export async function writeCustomTopLevelSubjectImportTemplate(
  runtime: UserData,
  filePath: string,
  standardType: StandardType,
): Promise<string> {
  // The library is loaded only when a workbook is written; the import at the top brings in nothing
  // but its type.
  const { Workbook } = await import('@cj-tech-master/excelts')
  const workbook = new Workbook()
  // The order of these calls is the order of the sheets, so the instructions come first.
  addInstructionSheet(workbook, standardType)
  addEntrySheet(workbook, standardType)
  addOptionSheet(workbook, standardType)
  addExampleSheet(workbook, standardType)
  await writeUserFile(runtime, filePath, await workbook.xlsx.writeBuffer())
  return filePath
}

function addInstructionSheet(workbook: Workbook, standardType: StandardType): void {
  const sheet = workbook.addWorksheet('导入说明')
  sheet.columns = [{ width: 72 }]
  sheet.addRows([
    [IMPORT_TEMPLATE_NAME_BY_STANDARD[standardType]],
    [`适用账套类型：${standardType}`],
    ['仅支持导入一级科目，科目编码为 4 位数字。'],
    ['科目类别请直接使用下拉框选择中文类别，导入时系统会自动映射到内部分类编码。'],
    ['余额方向填写“借”或“贷”；是否字段填写“是”或“否”。'],
    [
      '损益类/收入类/费用类科目必须通过下拉选择期末结转目标科目，显示内容为“科目代码 + 科目名称”，导入时系统会自动转译为内部科目代码。',
    ],
    ['可参考“填写示例”工作表中的样例，再将自己的正式数据填写到“一级科目模板”工作表。'],
  ])
}

function addEntrySheet(workbook: Workbook, standardType: StandardType): void {
  const sheet = workbook.addWorksheet(TEMPLATE_SHEET_NAME)
  sheet.columns = HEADERS.map(() => ({ width: 18 }))
  // The title takes row 1 and the headers row 2, so entries start at row 3. Another row here would
  // have to move FIRST_ENTRY_ROW as well.
  sheet.addRows([[IMPORT_TEMPLATE_NAME_BY_STANDARD[standardType]], HEADERS])
  for (const { entryColumn, optionColumn, options } of listDropDowns(standardType)) {
    // For the balance direction this covers D3:D200 and points to $B$1:$B$2 on the option sheet.
    // The dollar signs keep that range fixed for every row, and its end follows the number of
    // options.
    sheet.dataValidations.add(`${entryColumn}${FIRST_ENTRY_ROW}:${entryColumn}${LAST_LISTED_ROW}`, {
      type: 'list',
      allowBlank: true,
      formulae: [`'${OPTION_SHEET_NAME}'!$${optionColumn}$1:$${optionColumn}$${options.length}`],
    })
  }
}

/** The sheet that feeds the drop-down lists: very hidden, so that no user can unhide and change it. */
function addOptionSheet(workbook: Workbook, standardType: StandardType): void {
  const sheet = workbook.addWorksheet(OPTION_SHEET_NAME, { state: 'veryHidden' })
  for (const { optionColumn, options } of listDropDowns(standardType)) {
    for (const [index, option] of options.entries()) {
      // Options start in row 1 without a header, exactly where the list formulas begin.
      sheet.getCell(`${optionColumn}${index + 1}`).value = option
    }
  }
}

/**
 * The reader opens only the entry sheet, so these examples are not imported, even if a user leaves
 * them in place.
 */
function addExampleSheet(workbook: Workbook, standardType: StandardType): void {
  const sheet = workbook.addWorksheet('填写示例')
  sheet.columns = HEADERS.map(() => ({ width: 22 }))
  sheet.addRows([
    [`${IMPORT_TEMPLATE_NAME_BY_STANDARD[standardType]}示例`],
    HEADERS,
    ...TEMPLATE_EXAMPLES[standardType],
  ])
}

/**
 * Pairs each entry column with the option column that feeds it. The entry letters follow the order
 * of TEMPLATE_COLUMNS: C is the category, G the closing target. Moving a column there means
 * changing the letters here.
 */
function listDropDowns(standardType: StandardType) {
  const categories = CATEGORY_OPTIONS[standardType].map((option) => option.label)
  // Written as code and name, such as 4103 本年利润, a form that normalizeTemplateEntry turns back
  // into the code.
  const targets = getCarryForwardTargetReferences(standardType).map(formatCarryForwardTargetOption)
  return [
    { entryColumn: 'C', optionColumn: 'A', options: categories },
    { entryColumn: 'D', optionColumn: 'B', options: ['借', '贷'] },
    { entryColumn: 'E', optionColumn: 'C', options: ['是', '否'] },
    { entryColumn: 'F', optionColumn: 'D', options: ['是', '否'] },
    { entryColumn: 'G', optionColumn: 'E', options: targets },
  ]
}
