/*
 * Exercises the catalogue of independent templates through its public functions, on a test
 * database opened for each test. openBooks ties that database to a listing helper that gathers the
 * ids of unreadable templates, so a test can check order and reports together. Two tests write the
 * raw setting themselves to reach states that a save would not produce.
 */
import { expect, test } from 'vitest'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import { findSystemSetting, writeSystemSetting } from '../settings/systemSettings.ts'
import {
  clearIndependentCustomSubjectTemplateEntries as clearTemplate,
  deleteIndependentCustomSubjectTemplate as deleteTemplate,
  getIndependentCustomSubjectTemplate as getTemplate,
  listIndependentCustomSubjectTemplates,
  saveIndependentCustomSubjectTemplate as saveTemplate,
} from './independentTemplates.ts'

const equipment = { code: '1991', name: '医疗设备', category: 'asset', balanceDirection: 1 }
/**
 * The blanks around the name let the first test see that a save trims it.
 */
const hospital = { baseStandardType: 'enterprise' as const, templateName: ' 医院 ', entries: [equipment] }

function openBooks() {
  const db = openTestDatabase()
  const unreadable: unknown[] = []
  // Answers names only, latest saved first. Each call adds the ids that failed to read to the same
  // array, so a second listing of a damaged template would report it twice.
  const listNames = () =>
    listIndependentCustomSubjectTemplates(db, (id) => unreadable.push(id)).map(
      (template) => template.templateName,
    )
  return { db, unreadable, listNames }
}

test('a template lives from its first save to its deletion', () => {
  const { db, listNames } = openBooks()
  // Fixed times keep the expected order independent of the clock.
  const first = saveTemplate(db, hospital, new Date(1000))
  expect(first.id).toMatch(/^custom-template-1000-[0-9a-z]{6}$/)
  expect(first).toMatchObject({ templateName: '医院', templateDescription: null, entryCount: 1 })
  saveTemplate(db, { ...hospital, templateId: 'school', templateName: '学校' }, new Date(2000))
  expect(listNames()).toEqual(['学校', '医院'])

  // The same id replaces the template instead of adding a third, and time 3000 puts it ahead of
  // the school saved at 2000.
  saveTemplate(db, { ...hospital, templateId: first.id, templateName: '诊所' }, new Date(3000))
  expect(listNames()).toEqual(['诊所', '学校'])

  // Emptying renews the time as well, so 4000 moves the school back to the front.
  expect(clearTemplate(db, 'school', new Date(4000))).toMatchObject({ templateName: '学校', entryCount: 0 })
  expect(listNames()).toEqual(['学校', '诊所'])

  expect(deleteTemplate(db, first.id)).toMatchObject({ templateName: '诊所', entries: [{ code: '1991' }] })
  expect(getTemplate(db, first.id)).toBeNull()
  expect(() => deleteTemplate(db, first.id)).toThrow('自定义模板不存在')
  expect(() => clearTemplate(db, first.id)).toThrow('自定义模板不存在')
})

test('a blank id makes a new template each time', () => {
  const { db, listNames } = openBooks()
  saveTemplate(db, { ...hospital, templateId: ' ' })
  saveTemplate(db, { ...hospital, templateId: '' })
  expect(listNames()).toHaveLength(2)
})

// The first two cases also blank the name: their messages show that entries are checked before it.
test.each([
  [{ entries: [{}], templateName: '' }, '科目编码不能为空'],
  [{ entries: [equipment, equipment], templateName: '' }, '科目编码 1991 在导入模板中重复'],
  [{ templateName: ' ' }, '模板名称不能为空'],
])('a save with %o is refused and stores nothing', (change, message) => {
  const { db, listNames } = openBooks()
  expect(() => saveTemplate(db, { ...hospital, ...change })).toThrow(message)
  expect(listNames()).toEqual([])
})

test('a template that cannot be read hides no other, survives their saves, and can be removed', () => {
  const { db, unreadable, listNames } = openBooks()
  // Code 12 lacks the four digits that an entry needs, so reading this template throws.
  const damaged = { id: 'old', baseStandardType: 'npo', templateName: '旧模板', entries: [{ code: '12' }] }
  writeSystemSetting(db, 'subject_template.custom_catalog', JSON.stringify({ templates: [damaged] }))
  saveTemplate(db, hospital)
  expect(listNames()).toEqual(['医院'])
  expect(unreadable).toEqual(['old'])
  // The save put its template behind the damaged one and wrote that one back unchanged.
  expect(JSON.parse(findSystemSetting(db, 'subject_template.custom_catalog')!).templates[0]).toEqual(damaged)
  expect(deleteTemplate(db, 'old')).toMatchObject(damaged)
  expect(listNames()).toEqual(['医院'])
})

test('a catalogue that is no JSON counts as empty', () => {
  const { db, listNames } = openBooks()
  writeSystemSetting(db, 'subject_template.custom_catalog', '{')
  expect(listNames()).toEqual([])
  saveTemplate(db, hospital)
  expect(listNames()).toEqual(['医院'])
})
