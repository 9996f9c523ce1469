/*
 * Loads the blank form, has it filled and returns the finished file as bytes. Two flags ask a
 * spreadsheet to recalculate: one is set on the workbook before it's written, the other is put
 * into the XML of the written archive.
 */
import { readFile } from 'node:fs/promises'
import { Workbook } from '@cj-tech-master/excelts'
import { editZip, unzip } from '@cj-tech-master/excelts/archive'
import { explainError } from '../../../runtime/explainError.ts'
import { fillTaxTemplate, type TaxDeclaration } from './templateFilling.ts'

const WORKBOOK_ENTRY = 'xl/workbook.xml'

/** The bytes of the filled form. */
export async function buildTaxWorkbook(
  templatePath: string,
  declaration: TaxDeclaration,
): Promise<Uint8Array> {
  const workbook = await loadTemplate(templatePath)
  fillTaxTemplate(workbook, declaration)
  setWorkbookRecalculation(workbook)
  return forceFullCalculation(await workbook.xlsx.writeBuffer())
}

async function loadTemplate(templatePath: string): Promise<Workbook> {
  // Read outside the catch below, so a missing file keeps its own error and isn't reported as
  // damaged.
  const bytes = await readFile(templatePath)
  return new Workbook().xlsx.load(bytes).catch((cause) => {
    throw new Error(`税务模板文件已损坏：${templatePath}（${explainError(cause)}）`, { cause })
  })
}

function setWorkbookRecalculation(workbook: Workbook): void {
  workbook.calcProperties = { ...workbook.calcProperties, fullCalcOnLoad: true }
}

/** The library doesn't write this second flag, so it goes into the finished file. */
async function forceFullCalculation(file: Uint8Array): Promise<Uint8Array> {
  const entry = await unzip(file).get(WORKBOOK_ENTRY)
  const xml = new TextDecoder().decode(await entry!.bytes())
  const archive = await editZip(file)
  // The search text ends in a blank and so needs a calcPr tag with attributes. The flag set before
  // writing provides one.
  return archive.set(WORKBOOK_ENTRY, xml.replace('<calcPr ', '<calcPr forceFullCalc="1" ')).bytes()
}
