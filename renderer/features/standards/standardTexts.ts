/*
 * Holds the Chinese descriptions and highlights of each accounting standard, with `Record` making
 * the compiler demand a text for every one.
 */
import type { StandardType } from '../../../shared/accountingStandards.ts'

export const STANDARD_DESCRIPTION: Record<StandardType, string> = {
  enterprise: '一般企业会计主体，适用于民营医院等企业性质账套。',
  npo: '社会团体、基金会、社会服务机构等民间非营利组织。',
}

export const TEMPLATE_HIGHLIGHTS: Record<StandardType, readonly string[]> = {
  enterprise: ['完整企业科目体系', '企业财务报表列报口径', '标准损益结转至本年利润'],
  npo: ['双净资产（限定/非限定）', '受托代理资产与负债配套', '收入自动预置限定/非限定二级'],
}
