/*
 * Builds the form in memory and compares its worksheet models with those of the workbook on disk.
 */
import { Workbook } from '@cj-tech-master/excelts'
import { expect, test } from 'vitest'
import { resolveTemplatePath } from '../../main/services/reporting/tax/taxTemplatePaths.ts'
import { buildTemplate } from './buildTemplate.ts'

test('the committed form is what the script writes', async () => {
  const [committed, written] = [new Workbook(), new Workbook()]
  await committed.xlsx.readFile(resolveTemplatePath())
  // Goes through an xlsx buffer, so that both models come from the same reader.
  await written.xlsx.load(await buildTemplate().xlsx.writeBuffer())
  const describe = ({ worksheets }: Workbook) => worksheets.map(({ model }) => model)
  expect(describe(committed)).toEqual(describe(written))
})
